import { execFile } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';
import { Mixer } from '../../app/morvane-native/audio/native/mixer/mixer';
import { REPORT_LENGTH } from '../../app/morvane-native/audio/native/mixer/voice-report';
import { makeMedia } from '../support/media';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure, timeOf } from './figures';

const SECONDS = 10;
const VOICES = 64;
const BLOCK = 2 * 512;
const folder = temporaryFolder();

const files = await Promise.all(
  Array.from({ length: VOICES }, (_, i) =>
    makeMedia({
      type: 'wav',
      seconds: SECONDS,
      sound: [100 + i, 200 + i],
      encoding: ['-af', 'volume=0.01', '-c:a', 'pcm_f32le'],
    }),
  ),
);

await showFigure({
  name: '64 voices with equaliser and matrix, beside sox',
  atMost: 1,
  measure: async () => (await timeOf(mixOurs)) / (await timeOf(mixWithSox)),
});

async function mixOurs(): Promise<void> {
  const mixer = new Mixer();
  for (const file of files) {
    const bytes = await readFile(file);
    const sound = new Uint8Array(bytes.subarray(bytes.indexOf('data') + 8)).buffer;
    const pcm = { samples: new Float32Array(sound), channels: 2 };
    mixer.load(file, {
      pcm,
      from: 0,
      last: true,
      gain: 1,
      armed: false,
      report: new Float64Array(REPORT_LENGTH),
    });
    mixer.setLevels(file, [0.5, 0.2], [0.2, 0.5], 0);
    mixer.setEq(file, { enabled: true, frequency: 1000, gainDb: 3, q: 1 });
  }
  const mix = new Float32Array(2 * 48_000 * SECONDS);
  for (let at = 0; at < mix.length; at += BLOCK) mixer.render(mix.subarray(at, at + BLOCK), 2);
  await writeFile(path.join(folder, 'ours.raw'), mix);
}

async function mixWithSox(): Promise<void> {
  await promisify(execFile)('sox', ['-V1', '-m', ...files, path.join(folder, 'sox.wav')]);
}
