import { execFile } from 'node:child_process';
import { setPriority } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { unwrapNativeMediaResult } from '../../app/morvane-native/media';
import { makeMedia } from '../support/media';
import { loadMedia } from '../support/native-media';
import { showFigure, timeOf } from './figures';

const media = loadMedia();
const mp3 = (seconds: number) =>
  makeMedia({ type: 'mp3', seconds, sound: [440, 'noise'], sampleRate: 44_100 });
const cue = await mp3(119);
const minute = await mp3(60);
const hour = await mp3(3600);

async function prepare(begun: ReturnType<typeof media.prepareAudio>): Promise<void> {
  const { preparationHandle } = unwrapNativeMediaResult(begun);
  for (let state = 'queued'; state !== 'ready'; await wait(1)) {
    const now = unwrapNativeMediaResult(media.getPreparationState(preparationHandle));
    if (now.error) throw new Error(now.error);
    state = now.state;
  }
  media.releasePreparedAudio(preparationHandle);
}

async function analyse(file: string): Promise<void> {
  const { mediaHandle } = unwrapNativeMediaResult(media.openMedia(file));
  const { jobId } = unwrapNativeMediaResult(media.startWaveformAnalysis(mediaHandle));
  for (let state = 'running'; state !== 'completed'; await wait(4)) {
    ({ state } = unwrapNativeMediaResult(media.getJobStatus(jobId)));
    if (state === 'failed') throw new Error('The waveform could not be analysed.');
  }
  media.releaseJob(jobId);
  media.releaseMedia(mediaHandle);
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
    const ours = await timeOf(() => prepare(media.prepareAudio(cue, 48_000, 2)));
    return ours / (await timeOf(() => decodeOnly(cue, ['-ar', '48000', '-ac', '2'])));
  },
});

await showFigure({
  name: 'A range 55 minutes into an hour, beside one at its start',
  atMost: 3,
  async measure() {
    const range = (start: number) =>
      timeOf(() => prepare(media.prepareAudioRange(hour, 48_000, 2, start, 10)));
    return (await range(55 * 60)) / (await range(0));
  },
});

// Many short ones first, so that both have the same time to leave something behind.
for (let i = 0; i < 20; i++) await analyse(minute);
const memoryForMinutes = process.resourceUsage().maxRSS;

await showFigure({
  name: 'Waveform of an hour of MP3, beside ffmpeg alone',
  atMost: 1.5,
  runs: 3,
  async measure() {
    const ours = await timeOf(() => analyse(hour));
    return ours / (await timeOf(() => decodeOnly(hour, [], 10)));
  },
});

await showFigure({
  name: 'Memory for the waveform of an hour, beside that of a minute',
  atMost: 1.1,
  runs: 1,
  measure: () => process.resourceUsage().maxRSS / memoryForMinutes,
});
