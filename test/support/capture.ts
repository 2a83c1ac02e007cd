/** What the application plays, every sample of it, without a sound device. */
import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import path from 'node:path';
import { temporaryFolder } from './temporary-folder';

export const SAMPLE_RATE = 48_000;
/** What stands before the samples in the file that the mixer writes. */
const HEADER_BYTES = 58;

export interface Capture {
  /** For the application's command line. */
  readonly args: string[];
  /** What these outputs have played so far, interleaved. The first output is 1. */
  heardOn(...outputs: number[]): Float32Array;
  /** The sample that this output has played last. */
  lastOn(output: number): number;
  /** What each of these outputs has played in the same last frames. */
  latestOn(frames: number, ...outputs: number[]): Float32Array[];
  /** What each of these outputs has played from this frame on. */
  heardSince(frame: number, ...outputs: number[]): Float32Array[];
  /** The fields of a cue that is heard there alone. */
  routeTo(left: number, right?: number): object;
}

export function captureSound(outputCount: number): Capture {
  const file = path.join(temporaryFolder(), 'captured.wav');
  const frameBytes = 4 * outputCount;

  /** All whole frames from this one on, or from the end when it is negative. */
  function read(first: number): Float32Array {
    const opened = openSync(file, 'r');
    try {
      const frames = Math.floor((fstatSync(opened).size - HEADER_BYTES) / frameBytes);
      const from = first < 0 ? Math.max(0, frames + first) : first;
      const samples = new Float32Array(Math.max(0, frames - from) * outputCount);
      readSync(opened, samples, 0, samples.byteLength, HEADER_BYTES + from * frameBytes);
      return samples;
    } finally {
      closeSync(opened);
    }
  }

  function eachOf(outputs: readonly number[], first: number): Float32Array[] {
    const sound = read(first);
    return outputs.map((output) => {
      const heard = new Float32Array(sound.length / outputCount);
      for (const frame of heard.keys()) heard[frame] = sound[frame * outputCount + output - 1] ?? 0;
      return heard;
    });
  }

  return {
    args: [`--audio-capture=${file}`, `--audio-capture-outputs=${outputCount}`],

    heardOn(...outputs) {
      const sound = read(0);
      const frames = sound.length / outputCount;
      const heard = new Float32Array(frames * outputs.length);
      for (const [place, output] of outputs.entries()) {
        for (let frame = 0; frame < frames; frame += 1) {
          heard[frame * outputs.length + place] = sound[frame * outputCount + output - 1] ?? 0;
        }
      }
      return heard;
    },

    lastOn: (output) => read(-1)[output - 1] ?? 0,

    latestOn: (frames, ...outputs) => eachOf(outputs, -frames),
    heardSince: (frame, ...outputs) => eachOf(outputs, frame),

    routeTo: (left, right) => routeTo(outputCount, left, right),
  };
}

/** The fields of a cue that is heard on these outputs of so many alone. The first is 1. */
export function routeTo(outputCount: number, left: number, right?: number): object {
  return {
    mixerOutputRouting: Array.from({ length: outputCount }, (_, index) => ({
      output: index + 1,
      leftSource: index + 1 === left ? '1' : '0',
      rightSource: index + 1 === right ? '2' : '0',
    })),
  };
}

/** The greatest change from one sample to the next. */
export function steepest(levels: Float32Array): number {
  return levels.reduce(
    (most, level, at) => Math.max(most, Math.abs(level - (levels[at - 1] ?? level))),
    0,
  );
}
