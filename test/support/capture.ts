/** What the application plays, every sample of it, without a sound device. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { temporaryFolder } from './temporary-folder';

export const SAMPLE_RATE = 48_000;

export interface Capture {
  /** For the application's command line. */
  readonly args: string[];
  /** What these outputs have played so far, interleaved. The first output is 1. */
  heardOn(...outputs: number[]): Float32Array;
  /** The fields of a cue that is heard there alone. */
  routeTo(left: number, right?: number): object;
}

export function captureSound(outputCount: number): Capture {
  const file = path.join(temporaryFolder(), 'captured.wav');
  return {
    args: [`--audio-capture=${file}`, `--audio-capture-outputs=${outputCount}`],

    heardOn(...outputs) {
      const bytes = readFileSync(file);
      const sound = bytes.subarray(bytes.indexOf('data') + 8);
      const frames = Math.floor(sound.length / (4 * outputCount));
      const heard = new Float32Array(frames * outputs.length);
      for (const [place, output] of outputs.entries()) {
        for (let frame = 0; frame < frames; frame += 1) {
          const sample = sound.readFloatLE(4 * (frame * outputCount + output - 1));
          heard[frame * outputs.length + place] = sample;
        }
      }
      return heard;
    },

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
