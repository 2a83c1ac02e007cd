/** The machine's MIDI, as the main process uses it. */
export { createMidiEngine, type MidiEngine } from './midi-engine';
