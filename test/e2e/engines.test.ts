/*
 * Runs the same show on three audio engines and measures the recorded output, so that all of them
 * are held to the same numbers. Tones through an equalizer are compared with the calculated
 * response of the filter, and steady sounds with exact sample values for gain envelope, groups and
 * fades. The play helper records a single cue from GO until silence. The last part keeps one
 * recording open over three cues, because their levels build on each other.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { makeMedia } from '../support/media';
import { startSoundDevice } from '../support/sound-device';
import { allGroup, selectCue, startWithShow, withoutStopQuestion } from '../support/steps';
import { soundServer } from '../support/systems';
import { until } from '../support/until';

const RATE = 48_000;
const EQ = { frequency: 1600, gainDb: 9, q: 1 };
const TONES = [400, 1600, 3200, 6400];

/** What a peaking filter does to a tone, in dB. */
function eqDb(tone: number): number {
  const angle = (frequency: number) => (2 * Math.PI * frequency) / RATE;
  // The gain is split evenly between the two halves of the fraction below. At 1600 Hz the offset
  // is 0 and the fraction becomes a to the fourth power, so the result is 40 · log10(a), the full
  // 9 dB.
  const a = 10 ** (EQ.gainDb / 40);
  const alpha = Math.sin(angle(EQ.frequency)) / (2 * EQ.q);
  const offset = Math.cos(angle(tone)) - Math.cos(angle(EQ.frequency));
  const power = (width: number) => offset ** 2 + (Math.sin(angle(tone)) * width) ** 2;
  return 10 * Math.log10(power(alpha * a) / power(alpha / a));
}

/** Of one side of a second from the middle of the sound. */
function levelDb(played: Float32Array, side: number): number {
  // Left out are the gaps that a busy machine leaves.
  const sound = played.filter((_, at) => played[at - (at % 2)] || played[at - (at % 2) + 1]);
  // Rounded to an even index, so that side 0 stays the first sample of a frame. RATE samples
  // before and after it are 48,000 frames of two samples, which is one second.
  const middle = 2 * Math.floor(sound.length / 4);
  const second = sound.subarray(middle - RATE, middle + RATE).filter((_, at) => at % 2 === side);
  const power = second.reduce((sum, sample) => sum + sample ** 2, 0) / second.length;
  // 0 dB stands for a sine with a peak of 0.25, whose mean power is 0.25² / 2.
  return 10 * Math.log10(power / (0.25 ** 2 / 2));
}

for (const engine of ['standard', 'wasapi-shared', 'asio']) {
  test(`${engine}: EQ, levels and meters are as on the others`, soundServer, async (t) => {
    const device = await startSoundDevice();
    t.after(device.end);
    // About -6 dB, which halves every sample.
    const quiet = { mixerSourceDb: 20 * Math.log10(0.5) };
    const tones = await Promise.all(
      [TONES.slice(0, 2), TONES.slice(2)].map((sound) =>
        makeMedia({ type: 'wav', seconds: 3, sound }),
      ),
    );
    const steady = await makeMedia({ type: 'wav', seconds: 60, sound: ['steady'] });
    const processorEffects = { chain: [{ type: 'parametricEq', params: EQ }] };
    const cueEditorGainEnvelope = { keyframes: [{ percent: 20, gainDb: -12 }] };
    const wind = { number: '4', name: 'Wind', type: 'Audio', file: steady, ...quiet };
    const late = { ...wind, number: '5', name: 'Late', preWait: '00:04' };
    const cues = [
      ...allGroup('Act', [...allGroup('Scene', [wind]), late]),
      { number: '6', name: 'Soften', type: 'Fade', actionCueId: 'Act', fadeGainDb: -20 },
      { number: '7', name: 'Back', type: 'Fade', actionCueId: 'Act', fadeGainDb: 0 },
      { number: '1', name: 'Low', type: 'Audio', file: tones[0], processorEffects, ...quiet },
      { number: '2', name: 'High', type: 'Audio', file: tones[1], processorEffects, ...quiet },
      { number: '3', name: 'Soft', type: 'Audio', file: steady, cueEditorGainEnvelope },
    ];
    const [app, page] = await startWithShow(
      { cues, projectSettings: { audio: { engine } } },
      { environment: device.environment, userData: withoutStopQuestion() },
    );
    t.after(app.close);

    async function play(name: string, end: () => Promise<void>): Promise<Float32Array> {
      const recording = await device.record();
      await selectCue(page, name);
      await page.locator('#goBtn').click();
      await end();
      // RATE samples of two sides are the last half second. The check starts only after end has
      // resolved, so the silence before the cue does not count.
      await until('silence', () =>
        recording
          .samples()
          .subarray(-RATE)
          .every((one) => one === 0),
      );
      await recording.end();
      const sound = recording.samples();
      const isLoud = (sample: number) => Math.abs(sample) > 1e-3;
      // The start is rounded down to a whole frame: a first loud sample at 101 gives 100.
      // Otherwise the two sides would be swapped.
      return sound.subarray(2 * (sound.findIndex(isLoud) >> 1), sound.findLastIndex(isLoud));
    }

    for (const [at, name] of ['Low', 'High'].entries()) {
      const sound = await play(name, () => page.getByText(`Cue ${at + 1} finished`).waitFor());
      for (const side of [0, 1]) {
        // Each file carries one tone per side, so High on side 1 is index 3, which is 6400 Hz.
        const tone = TONES[2 * at + side] ?? 0;
        const level = levelDb(sound, side);
        assert.ok(
          Math.abs(level - eqDb(tone)) < 0.2,
          `${level} dB at ${tone} Hz, not ${eqDb(tone)}`,
        );
      }
    }

    await page.getByRole('tab', { name: 'Mixer' }).click();
    const meter = page.locator('.mixer-strip[data-output="1"] .meter-bar');
    const soft = await play('Soft', async () => {
      await selectCue(page, 'Soft');
      await until('the meter', async () => {
        const shown = await meter.evaluate((bar) => bar.style.getPropertyValue('--level'));
        return Number.parseFloat(shown) > 50;
      });
      await page.locator('#previewStopBtn').click();
    });
    const loudest = soft.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
    // The source is steady at 0.5, and -12 dB makes that about 0.126. The only keyframe lies at 20
    // percent, so its gain has to hold before that point as well.
    assert.ok(Math.abs(loudest - 0.5 * 10 ** (-12 / 20)) < 0.003, `${loudest} at its loudest`);

    const recording = await device.record();
    const goTo = async (name: string, level: number) => {
      await selectCue(page, name);
      await page.locator('#goBtn').click();
      await until(`${name} at ${level}`, () => {
        // 4800 samples are 50 ms of both sides. All of them must be at the level, so a fade that
        // merely passes through it is not taken for its end.
        const last = recording.samples().subarray(-RATE / 10);
        return last.every((sample) => Math.abs(sample - level) < 1e-3);
      });
    };
    // Wind alone gives 0.5 · 0.5 = 0.25, as Late still waits its four seconds. At -20 dB each
    // gives 0.025, so 0.05 is reached only once Late sounds too and is faded like Wind. Back at 0
    // dB, the two add up to 0.5.
    await goTo('Act', 0.25);
    await goTo('Soften', 0.05);
    await goTo('Back', 0.5);
  });
}
