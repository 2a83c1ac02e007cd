/*
 * Plays noise and tones through the app and compares what the outputs receive with the source,
 * sample by sample. Each cue, or group that is added up, has its own pair of outputs, so many can
 * sound at once and be checked later from one capture. `before` starts the cues of `FROM_IN`, and
 * a later test compares them. The last test stops all cues, so it must stay behind those that
 * listen.
 */
import assert from 'node:assert/strict';
import { copyFileSync } from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { captureSound, SAMPLE_RATE as RATE } from '../support/capture';
import { makeMedia, makeNoise, secondsOf, soundOf } from '../support/media';
import { decodersOf } from '../support/processes';
import { allGroup, selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

const ROUNDS = 20;
/** Where the In point lies in the file: pieces join 10 s and 40 s behind it. */
const IN = 0.65;
/** Of the files that play together, in Hz. */
const TONES = Array.from({ length: 30 }, (_, i) => 200 + i);
/**
 * Uncompressed 32-bit floats, so no sample is rounded to a coarser format.
 */
const EXACT = ['-c:a', 'pcm_f32le'];

/** They sound while the other tests go on. */
const FROM_IN = ['WAV', 'FLAC', 'MP3', 'Ogg', 'Minute', 'Short'] as const;

/**
 * Eleven pairs are in use, 0 to 10, and the last one takes outputs 21 and 22.
 */
const capture = captureSound(22);
const userData = withoutStopQuestion();
const replaced = path.join(temporaryFolder(), 'replaced.wav');
let app: RunningTavolen;
let page: Page;
let files: Record<'wav' | 'flac' | 'mp3' | 'ogg' | 'minute' | 'short' | 'other', string>;

before(async () => {
  const [wav, flac, mp3, ogg, minute, short, other] = await Promise.all([
    makeNoise('wav', 122, EXACT),
    makeNoise('flac', 122),
    makeNoise('mp3', 122),
    makeNoise('ogg', 122),
    makeNoise('flac', 60),
    makeNoise('wav', 2.3, EXACT),
    makeNoise('wav', 1.1, EXACT),
  ]);
  files = { wav, flac, mp3, ogg, minute, short, other };
  const together = await Promise.all(
    TONES.map((tone) =>
      makeMedia({ type: 'wav', seconds: 1, sound: [tone, tone + 100], encoding: EXACT }),
    ),
  );
  // A copy, because a test writes over it while other cues still need `short`.
  copyFileSync(short, replaced);

  /** Each pair of outputs belongs to one cue, or to those that are to be added up. */
  const cue = (name: string, file: string, pair: number, fields?: object) => ({
    id: `${name} ${pair} ${file}`,
    number: name,
    name,
    type: 'Audio',
    file,
    ...capture.routeTo(2 * pair + 1, 2 * pair + 2),
    ...fields,
  });
  // Markers are percentages of the file. In a file of 122 s the In point at 65 % lies at 79.3 s
  // and leaves 42.7 s, enough to cross the joins at 10 s and 40 s.
  const cueFromIn = (name: string, file: string, pair: number, durationSeconds: number) =>
    cue(name, file, pair, {
      durationSeconds,
      cueEditorMarkers: { in: 100 * IN, out: 100, markers: [] },
    });
  // `autoFollow` links the first three cues, so one GO plays them all. The thirty children share
  // pair 9, where their sounds add up.
  const cues = [
    cue('First', short, 0, { autoFollow: true }),
    cue('Second', other, 1, { autoFollow: true }),
    cue('Third', short, 2),
    cueFromIn('WAV', wav, 3, secondsOf(wav)),
    cueFromIn('FLAC', flac, 4, secondsOf(flac)),
    cueFromIn('MP3', mp3, 5, secondsOf(mp3)),
    cueFromIn('Ogg', ogg, 6, secondsOf(ogg)),
    // GO comes before all of it is decoded, and doesn't wait for that.
    cueFromIn('Minute', minute, 7, secondsOf(minute)),
    cueFromIn('Short', short, 8, secondsOf(short)),
    ...allGroup(
      'Thirty',
      together.map((file) => cueFromIn('One', file, 9, 1)),
    ),
    cue('Replaced', replaced, 10),
  ];
  [app, page] = await startWithShow({ cues }, { args: capture.args, userData });
  for (const name of FROM_IN) await go(name);
});
after(() => app.close());

const select = (name: string) => selectCue(page, name);

async function go(name: string): Promise<void> {
  await select(name);
  await page.locator('#goBtn').click();
}

/** So many samples of what a pair of outputs has played, from its first sound on. */
function heard(pair: number, length: number): Float32Array | false {
  // The two channels alternate. If the right one sounds first, at place 7 for example, the start
  // moves back to 6 so that the comparison begins with the left. As long as too few samples are
  // there the result is false, and the caller asks again.
  const sound = capture.heardOn(2 * pair + 1, 2 * pair + 2);
  const first = sound.findIndex((sample) => sample !== 0);
  const start = first - (first % 2);
  return first >= 0 && sound.length >= start + length && sound.subarray(start, start + length);
}

function soundFromIn(file: string): Float32Array {
  // Rounds to a whole frame before doubling, so the cut never falls between the left and the right
  // sample.
  return soundOf(file).subarray(2 * Math.round(secondsOf(file) * IN * RATE));
}

async function assertHeard(pair: number, expected: Float32Array, what: string, tolerance = 0) {
  // The wait is long because a cue started in `before` may still have most of its 42.7 s to play.
  await page.locator('#drawer').getByText(`${what} finished`).waitFor({ timeout: 90_000 });
  // Behind its last sample there must be silence.
  const length = expected.length + RATE / 5;
  const sound = await until(`${what} to its end`, () => heard(pair, length));
  // Past the end of `expected` the wanted value is 0. The RATE / 5 extra samples, a tenth of a
  // second on both channels, must therefore be silent. An index of -1 means that nothing was
  // wrong; any other is turned into seconds for the message.
  const wrong = sound.findIndex((sample, i) => Math.abs(sample - (expected[i] ?? 0)) > tolerance);
  assert.equal(wrong, -1, `${what} is wrong from ${wrong / 2 / RATE} s on`);
}

test('one GO plays cues that follow each other, each to its last sample', async () => {
  await go('First');
  await assertHeard(0, soundOf(files.short), 'Cue First');
  await assertHeard(1, soundOf(files.other), 'Cue Second');
  await assertHeard(2, soundOf(files.short), 'Cue Third');
});

test('thirty children start on one frame, each at its In point', async () => {
  await go('Thirty');
  // Computes what the thirty files give together from the In point on. Even places are the left
  // channel with `tone`, odd ones the right with 100 Hz more; `i >> 1` is the frame, so places 4
  // and 5 both belong to frame 2. A child that started a frame late would spoil the sum.
  const sum = Float32Array.from({ length: Math.round(2 * RATE * (1 - IN)) }, (_, i) =>
    TONES.reduce((level, tone) => {
      const pitch = i % 2 === 0 ? tone : tone + 100;
      return level + 0.5 * Math.sin(2 * Math.PI * pitch * (IN + (i >> 1) / RATE));
    }, 0),
  );
  // Adding thirty rounded samples can't match the formula to the last bit, hence the small
  // tolerance.
  await assertHeard(9, sum, 'Group Thirty', 1e-5);
});

test('a file that was written over is heard as it is now', async () => {
  await select('Replaced');
  // Leaves time to prepare the selected cue from the old content, so the test shows that GO
  // doesn't play that.
  await page.waitForTimeout(500);
  copyFileSync(files.other, replaced);
  await page.locator('#goBtn').click();
  await assertHeard(10, soundOf(files.other), 'Cue Replaced');
});

test('from the In point on, files of all types equal their sources across all seams', async () => {
  const { wav, flac, mp3, ogg, minute, short } = files;
  // The files stand in the order of `FROM_IN` and of the pairs 3 to 8. Changing one order means
  // changing all three.
  for (const [i, file] of [wav, flac, mp3, ogg, minute, short].entries()) {
    await assertHeard(3 + i, soundFromIn(file), `Cue ${FROM_IN[i]}`);
  }
});

test('GO and Stop at every moment of a start leave nothing behind', async () => {
  for (let round = 0; round < ROUNDS; round += 1) {
    await select(['WAV', 'MP3', 'Short', 'Thirty'][round % 4] ?? '');
    // Both clicks happen inside the page, so no round trip of the driver blurs the moment. It
    // moves from 0 to 285 ms in steps of 15.
    await page.evaluate(async (moment) => {
      document.getElementById('goBtn')?.click();
      await new Promise((stop) => setTimeout(stop, moment));
      document.getElementById('previewStopBtn')?.click();
    }, 15 * round);
    // Each round adds one line, and `nth` counts from 0. This holds only because no earlier test
    // presses Stop.
    await page.locator('#drawer').getByText('Stopped all cues').nth(round).waitFor();
  }
  await until('the last stop', async () => {
    // Cleaning up may go on after Stop is logged, so this asks until no voice sounds and nothing
    // is queued.
    const [status, stats] = await page.evaluate(() =>
      Promise.all([PageBridge.nativePlaybackStatus(), PageBridge.getNativeAudioPreparationStats()]),
    );
    if (!stats.ok || status.nativeMixedVoiceCount !== 0) return false;
    const { queueLength, entryCount } = stats.result;
    // The two cues that GO would play next stay.
    return queueLength === 0 && entryCount <= 2;
  });
  // Decoders are processes of their own, which the figures above don't count; they are looked up
  // by this app's user data.
  await until('the end of the decoders', () => decodersOf(userData).length === 0);
});
