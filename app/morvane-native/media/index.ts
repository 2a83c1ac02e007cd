/** Media files, as the main process uses them. */
export { createMediaEngine, type MediaEngine } from './media-engine';
export type { Waveform } from './native/waveform/analyse';
export type { RunningAnalysis } from './native/waveform/analyses';
export { peaksOfParts } from './native/waveform/peak-blocks';
