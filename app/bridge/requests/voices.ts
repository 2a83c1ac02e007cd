/** What both native engines know of their voices. */
import type { NativeStreamStatus } from './audio-devices';
import type { Handle } from './media';
import type { VoicePlace } from './passes';

/**
 * Samples, interleaved frame by frame; or those that a page holds by a lease, from the `first` frame
 * on. They stay in the main process, so that nothing waits behind them.
 */
export type Pcm = Float32Array | { leaseHandle: Handle; first: number };

/** How long a change of levels takes when the page doesn't say. */
export const LEVEL_RAMP_MS = 20;

/** The one band that a voice's equaliser has. */
export interface VoiceEq {
  enabled: boolean;
  frequency: number;
  gainDb: number;
  q: number;
}

export interface VoicePosition extends NativeStreamStatus {
  /** False when the engine holds no such voice. */
  found: boolean;
  voiceId?: number | string;
  /** Seconds of the voice's file. */
  currentTime?: number;
  duration?: number;
  place?: VoicePlace;
}

/** The spectrum and the levels of one voice. */
export interface VoiceTelemetry {
  ok?: boolean;
  backend?: 'wasapi' | 'asio';
  status?: string;
  error?: string | null;
  lastError?: string | null;
  fftReady?: boolean;
  sampleCount?: number;
  fftSize?: number;
  bins: number[];
  binFrequencies?: number[];
  /** Names a scale in dBFS; without it the bins go from 0 to 1. */
  rtaFormat?: string;
  inputPeak?: number;
  outputPeak?: number;
  peakBandDbfs?: number;
}
