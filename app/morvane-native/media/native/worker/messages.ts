import type { SoundFile } from '../preparation/sound-reader';
import type { Waveform } from '../waveform/analyse';

/** The messages between the main thread and one that steers decoders. */

/** The frames from `from` up to `to`, which is infinite for a whole file. */
export interface SoundRange extends SoundFile {
  from: number;
  to: number;
  /** Names the decoder that goes on from one range to the next. */
  stream?: string;
}

export type Order =
  | { decode: number; sound: SoundRange }
  | { stopDecoding: number }
  | { endStream: string }
  | { analyse: number; file: string }
  | { stopAnalysing: number };

export type Decoding =
  | { state: 'queued' }
  | { state: 'preparing' }
  | { state: 'ready'; pcm: Float32Array }
  | { state: 'failed'; error: string };

export type Analysing =
  | { state: 'running'; progress: number }
  | { state: 'completed'; waveform: Waveform }
  | { state: 'failed'; error: string };

export type Report = { decoding: number; now: Decoding } | { analysis: number; now: Analysing };

/** What the thread gets at its start. */
export interface ThreadStart {
  ffmpeg: string;
  /** In which `PcmMemory` counts. */
  memory: SharedArrayBuffer;
}
