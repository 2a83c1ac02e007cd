import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openControlledShow } from '../../../../test/support/controlled-show';
import type { ActiveCue } from '../../playback';

const desk = { id: 'desk', name: 'Desk', enabled: true, send: true, outputName: 'Pad' };
const settings = { 'control.midi.profiles': [desk] as never };
const timecode = {
  type: 'Timecode',
  timecodeSource: 'internal',
  timecodeFrameRate: '25',
  timecodeRangeFrom: '00:00:00:00',
  timecodeRangeTo: '00:00:10:00',
} as const;
const mtc = { ...timecode, timecodeSource: 'mtc', timecodeMidiProfileId: 'desk' } as const;

function openShowWithRules(range: { timecodeRangeTo?: string } = {}) {
  const rules = Array.from({ length: 100 }, (_, i) => ({
    number: String(i + 1),
    type: 'Hold',
    duration: '10:00',
    startRules: {
      timecodeTriggerEnabled: true,
      timecodeTriggerValue: `00:00:0${Math.floor((i + 1) / 25)}:${String((i + 1) % 25).padStart(2, '0')}`,
    },
  }));
  const show = openControlledShow({
    cues: [{ ...timecode, ...range, number: 'tc' }],
    otherCues: rules,
  });
  const started = () =>
    show.journal.flatMap((line) => /started (\d+)$/.exec(line)?.[1] ?? []).map(Number);
  const run = (): ActiveCue =>
    show.services.playback.getActiveCue(show.cue('tc')) ?? assert.fail('It has ended');
  return { ...show, started, run };
}

test('each rule that the timecode comes over starts its cue once, however often it is paused', async () => {
  const { services, clock, cue, started, run } = openShowWithRules();
  const { playback } = services;
  playback.playCue(cue('tc'));
  for (let pause = 0; pause < 10; pause += 1) {
    await clock.move(371);
    await playback.setActiveCuePaused(run(), true);
    await clock.move(5000);
    await playback.setActiveCuePaused(run(), false);
  }
  await clock.move(1000);
  assert.deepEqual(
    started(),
    Array.from({ length: 100 }, (_, i) => i + 1),
  );
});

test('a seek and a held track start nothing; behind a seek back the rules count again', async () => {
  const { services, clock, cue, started, run } = openShowWithRules();
  const { control, playback } = services;
  playback.playCue(cue('tc'));
  await clock.move(205);
  assert.deepEqual(started(), [1, 2, 3, 4]);
  control.seekTimecode(run(), 50);
  await clock.move(33);
  const endHold = control.holdTimecode(run());
  for (let frame = 50; frame > 10; frame -= 1) {
    control.seekTimecode(run(), frame);
    await clock.move(40);
  }
  endHold();
  assert.deepEqual(started(), [1, 2, 3, 4]);
  for (const number of ['1', '2', '3', '4']) {
    const active = playback.getActiveCue(cue(number));
    if (active) playback.stopActiveCue(active);
  }
  control.seekTimecode(run(), 2);
  await clock.move(115);
  assert.deepEqual(started(), [1, 2, 3, 4, 3, 4]);

  // Nor does one that fades out.
  playback.stopActiveCue(run());
  await clock.move(1000);
  assert.equal(started().length, 6);
});

test('behind the end of the range nothing starts, also when the page is busy there', async () => {
  const { services, clock, cue, started } = openShowWithRules({ timecodeRangeTo: '00:00:02:00' });
  services.playback.playCue(cue('tc'));
  await clock.move(1900);
  const { now } = clock;
  clock.now = () => now() + 600;
  await clock.move(1000);
  assert.deepEqual([started().length, started().at(-1)], [50, 50]);
});

test('the end of the range ends the cue and goes on in its group', async () => {
  const { services, clock, cue, journal } = openControlledShow({
    cues: [
      {
        number: 'g',
        type: 'Group',
        groupPlaybackMode: 'Playlist',
        children: [
          { ...timecode, number: 'tc', timecodeRangeTo: '00:00:02:00' },
          { number: 'next', type: 'Hold', duration: '00:01', durationSeconds: 1 },
        ],
      },
    ],
  });
  services.playback.playCue(cue('g'));
  await clock.move(10_000);
  assert.match(journal.join('\n'), /2\.0\d\d stopped tc\n2\.0\d\d started next/);
});

test('of MTC cues one runs at most, and none after its stop, whenever that comes', async () => {
  const show = openControlledShow({
    cues: [
      { ...mtc, number: '1' },
      { ...mtc, number: '2' },
      { ...mtc, number: 'no', timecodeMidiProfileId: '' },
    ],
    settings,
  });
  const { services, clock, cue, sessions, log } = show;
  const { playback, control } = services;
  playback.playCue(cue('1'));
  playback.playCue(cue('2'));
  playback.playCue(cue('no'));
  await clock.move(500);
  assert.deepEqual([sessions.size, playback.activeCues().length], [1, 1]);
  assert.equal(playback.activeCues()[0]?.cue, cue('2'));
  assert.ok(log.includes('Timecode Cue: Select MIDI Profile'), log.join('\n'));

  for (let ms = 0; ms < 60; ms += 3) {
    playback.playCue(cue('1'));
    await clock.move(ms);
    playback.stopAll({ skipConfirm: true, immediate: true });
    await clock.move(500);
    assert.equal(sessions.size, 0, `stopped after ${ms} ms`);

    // Paused while it opens, it stands at its beginning.
    playback.playCue(cue('1'));
    await clock.move(ms);
    playback.pauseCue();
    await clock.move(500);
    const [active] = playback.activeCues();
    assert.ok(active);
    assert.ok([...sessions.values()].every(({ paused, frame }) => paused && frame === 0));
    playback.resumeCue();
    await clock.move(500);
    assert.deepEqual([...sessions.values()], [{ paused: false, frame: 0 }]);
    assert.equal(control.getTimecode(active)?.frame, 0);
    playback.stopActiveCue(active);
    await clock.move(500);
  }

  playback.playCue(cue('1'));
  await clock.move(500);
  sessions.clear();
  await clock.move(100);
  assert.equal(playback.activeCues().length, 0);
  assert.ok(log.includes('MTC stopped: The cable was pulled'), log.join('\n'));
});
