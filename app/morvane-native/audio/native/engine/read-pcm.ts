import type { Pcm } from '../mixer/pcm-queue';
import { SAMPLE_RATE } from '../mixer/rate';

/** What a page or a decoder handed over as sound; a text when it is none that can be played. */
export function readPcm(
  samples: unknown,
  channels: number,
  frameCount = Number.POSITIVE_INFINITY,
  sampleRate = SAMPLE_RATE,
): Pcm | string {
  if (!(samples instanceof Float32Array)) return 'The sound is not in 32-bit float samples.';
  if (channels !== 1 && channels !== 2) return `Sound of ${channels} channels can't be played.`;
  if (sampleRate !== SAMPLE_RATE) {
    return `Sound at ${sampleRate} Hz can't be played: the output runs at ${SAMPLE_RATE} Hz.`;
  }
  const frames = Math.min(
    Math.floor(samples.length / channels),
    Math.max(0, Math.floor(frameCount)),
  );
  return { samples: samples.subarray(0, frames * channels), channels };
}
