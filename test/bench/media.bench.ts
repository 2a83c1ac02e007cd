import { execFile } from 'node:child_process';
import { setPriority } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { createSystemClock } from '../../app/morvane-core/clock';
import { within } from '../../app/morvane-core/within';
import { makeMedia } from '../support/media';
import { startMedia } from '../support/media-engine';
import { showFigure, timeOf } from './figures';

const clock = createSystemClock();
const { preparations, analyse } = startMedia();
const mp3 = (seconds: number) =>
  makeMedia({ type: 'mp3', seconds, sound: [440, 'noise'], sampleRate: 44_100 });
const cue = await mp3(119);
const minute = await mp3(60);
const hour = await mp3(3600);

async function prepare(file: string, range = {}): Promise<void> {
  const wanted = { file, sampleRate: 48_000, channels: 2, ...range };
  const preparation = preparations.prepare(wanted);
  for (let state = 'queued'; state !== 'ready'; await wait(1)) {
    const now = preparations.state(preparation);
    if (!now || now.error) throw new Error(now?.error);
    state = now.state;
  }
  preparations.release(preparation);
}

async function drawUp(file: string): Promise<void> {
  // The time limit also keeps this process alive, which the analysing thread doesn't.
  const end = await within(clock, 600_000, analyse(file, () => {}).ended);
  if (end?.state !== 'completed') throw new Error('The waveform could not be analysed.');
}

/** The same work by the program alone, which throws away what it decodes. */
async function decodeOnly(file: string, options: string[], priority = 0): Promise<void> {
  const args = ['-v', 'error', '-i', file, '-map', '0:a:0', ...options, '-f', 'null', '-'];
  const running = promisify(execFile)('ffmpeg', args);
  setPriority(running.child.pid ?? 0, priority);
  await running;
}

await showFigure({
  name: 'Preparing 119 s of MP3, beside ffmpeg alone',
  atMost: 1.5,
  async measure() {
    const ours = await timeOf(() => prepare(cue));
    return ours / (await timeOf(() => decodeOnly(cue, ['-ar', '48000', '-ac', '2'])));
  },
});

await showFigure({
  name: 'A range 55 minutes into an hour, beside one at its start',
  atMost: 3,
  async measure() {
    const range = (startSeconds: number) =>
      timeOf(() => prepare(hour, { startSeconds, durationSeconds: 10 }));
    return (await range(55 * 60)) / (await range(0));
  },
});

// Many short ones first, so that both have the same time to leave something behind.
for (let i = 0; i < 20; i++) await drawUp(minute);
const memoryForMinutes = process.resourceUsage().maxRSS;

await showFigure({
  name: 'Waveform of an hour of MP3, beside ffmpeg alone',
  atMost: 1.5,
  runs: 3,
  async measure() {
    const ours = await timeOf(() => drawUp(hour));
    return ours / (await timeOf(() => decodeOnly(hour, [], 10)));
  },
});

await showFigure({
  name: 'Memory for the waveform of an hour, beside that of a minute',
  atMost: 1.1,
  runs: 1,
  measure: () => process.resourceUsage().maxRSS / memoryForMinutes,
});
