/**
 * Sound that tells which frame of its file is heard. Each sample is full positive or full negative,
 * in an order in which no 23 of them come twice, so their signs are a number. No level and no fade
 * changes that.
 */
import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import path from 'node:path';
import { SAMPLE_RATE } from './capture';
import { temporaryFolder } from './temporary-folder';

const SIGNS = 23;
const NUMBERS = 2 ** SIGNS;
/** So many frames must agree on the number, or two sounds are heard at once. */
export const NUMBER_FRAMES = 64;
const LEVEL = 2 ** 14;

/** A file of at most 174 s. Its type must keep every sample, as `wav` and `flac` do. */
export async function makeNumberedSound(type: string, seconds: number): Promise<string> {
  const samples = new Int16Array(seconds * SAMPLE_RATE);
  let signs = 1;
  for (const frame of samples.keys()) {
    samples[frame] = isPositive(signs) ? LEVEL : -LEVEL;
    signs = next(signs);
  }
  const file = path.join(temporaryFolder(), `${randomUUID()}.${type}`);
  const input = ['-f', 's16le', '-ar', `${SAMPLE_RATE}`, '-ac', '1', '-i', '-'];
  const encoder = execFile('ffmpeg', ['-v', 'error', ...input, file]);
  encoder.stdin?.end(new Uint8Array(samples.buffer));
  const [code] = await once(encoder, 'close');
  if (code !== 0) throw new Error(`${file} could not be made`);
  return file;
}

/**
 * Which frame of the file is heard as the first of these, of which there are `NUMBER_FRAMES` at
 * least. Null in silence, and where the sound goes over into another place of the file.
 */
export function numberOf(heard: Float32Array): number | null {
  let signs = 0;
  for (const sample of heard.subarray(0, SIGNS)) signs = (signs << 1) | (sample > 0 ? 1 : 0);
  let expected = signs;
  for (const sample of heard.subarray(0, NUMBER_FRAMES)) {
    if (sample === 0 || sample > 0 !== isPositive(expected)) return null;
    expected = next(expected);
  }
  frames ??= framesBySigns();
  return frames[signs] ?? null;
}

let frames: Int32Array | undefined;

function framesBySigns(): Int32Array {
  const found = new Int32Array(NUMBERS);
  let signs = 1;
  for (let frame = 0; frame < NUMBERS - 1; frame += 1) {
    found[signs] = frame;
    signs = next(signs);
  }
  return found;
}

/** Whether the first of the 23 samples is positive, whose signs these are. */
const isPositive = (signs: number) => signs >> (SIGNS - 1) === 1;

/** The signs that begin one sample later. This order takes all numbers but 0, each once. */
const next = (signs: number) =>
  ((signs << 1) | (((signs >> (SIGNS - 1)) ^ (signs >> (SIGNS - 6))) & 1)) & (NUMBERS - 1);
