import { createInterface } from 'node:readline';
import { startProgram } from '../../../programs/start-program';
import { type Frame, readFrame } from './log';

/**
 * Some containers tell their times only roughly, Matroska to the millisecond. A decoder that is sent
 * to a second begins up to 10 ms beside it there, and its sound wouldn't join what was read from the
 * file's beginning. Here the exact place is worked out: in each file, the pieces that its codec is
 * made of lie on a grid, and rough times are enough to say which of them it is.
 */

/** Containers that tell their times roughly, by ffmpeg's names, and how their files are named. */
export const ROUGH_CONTAINERS: ReadonlyMap<string, RegExp> = new Map([
  ['matroska', /\.(mkv|webm)$/i],
  ['avi', /\.avi$/i],
  ['mpeg', /\.mpe?g$/i],
]);

/** From where on a decoder gives the sound. */
export interface Start {
  /** A whole second; 0 is the file's beginning. */
  seconds: number;
  /**
   * The sample that this second begins with, by the file's own times. When missing, the second is
   * found as well as the container knows it.
   */
  firstSample?: number;
}

/**
 * A decoder is sent so much further ahead, and what comes before its start is cut off. For inside an
 * MPEG-4 file, `ffmpeg` 9 leaves out the first samples that it finds: as many as the codec has put
 * before the sound at the file's beginning.
 */
export const AHEAD_SECONDS = 1;

/** Sound that begins so much later than its file is late by intent, and not by the codec's delay. */
export const LATE_SECONDS = 0.03;

/** So many frames tell a rough time exactly enough. */
const FRAMES = 64;

/** Says how to begin on the very sample of a second; null when the file doesn't tell. */
export async function findExactStart(
  ffmpeg: string,
  file: string,
  startSeconds: number,
): Promise<Start | null> {
  const [beginning, landed] = await Promise.all([
    decodeFrames(ffmpeg, file, 0),
    decodeFrames(ffmpeg, file, startSeconds),
  ]);
  const { late } = beginning;
  const [first] = landed.frames;
  if (!first) return null;
  const { rate, time } = first;
  const at = placeOf(landed.frames, beginning.frames) + (late > LATE_SECONDS * rate ? late : 0);
  const skipped = startSeconds * rate - at;
  return skipped >= 0 ? { seconds: startSeconds, firstSample: time + skipped } : null;
}

/**
 * On which sample of the file the frames begin. The first one may be cut short, where a decoder gets
 * going, so the grid is that of the others.
 */
function placeOf(frames: readonly Frame[], beginning: readonly Frame[]): number {
  const [first, ...others] = frames;
  const [veryFirst, ...next] = beginning;
  if (!first || !veryFirst || others.length === 0 || next.length === 0) return Number.NaN;
  const grid = [...others, ...next].map(({ samples }) => samples).reduce(greatestDivisor);
  const second = first.samples + lateness(frames) - lateness(beginning);
  const steps = Math.round((second - veryFirst.samples) / grid);
  return veryFirst.samples + steps * grid - first.samples;
}

/** How much later the times are than the count of samples, in the middle between all. */
function lateness([first, ...others]: readonly Frame[]): number {
  let count = first?.samples ?? 0;
  const late = others.map(({ time, samples }) => {
    const difference = time - count;
    count += samples;
    return difference;
  });
  return (Math.min(...late) + Math.max(...late)) / 2;
}

/** Behind a gap, times and count are further apart. */
function untilGap(frames: readonly Frame[]): readonly Frame[] {
  const gap = frames.findIndex(({ time, rate }, i) => {
    const last = frames[i - 1];
    return last && time - last.time - last.samples > LATE_SECONDS * rate;
  });
  return gap < 0 ? frames : frames.slice(0, gap);
}

function greatestDivisor(a: number, b: number): number {
  return b === 0 ? a : greatestDivisor(b, a % b);
}

async function decodeFrames(ffmpeg: string, file: string, seconds: number) {
  const program = startProgram(ffmpeg, [
    ...['-nostdin', '-hide_banner', '-nostats', '-v', 'info', '-protocol_whitelist', 'file'],
    ...startArguments({ seconds, firstSample: 0 }),
    ...['-i', file, '-map', '0:a:0', '-af', 'ashowinfo'],
    ...['-frames:a', String(FRAMES), '-f', 'null', '-'],
  ]);
  program.stdout.resume();
  // One that can't be started tells of no frames.
  program.ended.catch(() => {});
  const frames: Frame[] = [];
  let fileStart = 0;
  for await (const line of createInterface(program.stderr)) {
    fileStart = Number(/ Duration: .* start: ([-\d.]+)/.exec(line)?.[1] ?? fileStart);
    const frame = readFrame(line);
    if (frame) frames.push(frame);
  }
  const [{ time, rate } = { time: 0, rate: 0 }] = frames;
  return { frames: untilGap(frames), late: Math.round(time - fileStart * rate) };
}

export function startArguments({ seconds, firstSample }: Start): string[] {
  return [
    ...(seconds > AHEAD_SECONDS ? ['-ss', String(seconds - AHEAD_SECONDS)] : []),
    ...(firstSample === undefined ? [] : ['-noaccurate_seek', '-copyts']),
  ];
}
