import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openControlledShow } from '../../../../test/support/controlled-show';
import type { PlayerFaults } from '../../../../test/support/players';
import { recordOf } from '../../../morvane-core/settings/stored-values';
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
  await clock.move(195);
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

  // Timecode whose cue was stopped starts nothing more.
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

/** A song with its timecode in one group, and lights that wait for each second of it. */
function openNumber(source: object, media: PlayerFaults) {
  const lights = [1, 2, 3, 4, 5, 6, 7, 8].map((second) => ({
    ...{ number: `${second}`, type: 'Hold', duration: '00:00.5', durationSeconds: 0.5 },
    startRules: { timecodeTriggerEnabled: true, timecodeTriggerValue: `00:00:0${second}:00` },
  }));
  const children = [
    { number: 'song', type: 'Audio', duration: '00:10' },
    { ...timecode, ...source, number: 'tc' },
  ];
  const show = openControlledShow({
    cues: [{ number: 'G', type: 'Group', children }],
    otherCues: lights,
    media: { song: media },
    settings,
  });
  const { playback } = show.services;
  const songAt = () => {
    const run = playback.getActiveCue(show.cue('song'));
    return run ? playback.getMediaSeconds(run) : 0;
  };
  /** The lights that came on, with the second of the song where that was more than 50 ms late. */
  const lit: string[] = [];
  show.services.control.logic.on('cue.started', ({ payload }) => {
    const light = Number(recordOf(payload).number);
    const late = songAt() - light;
    if (light) lit.push(late >= 0 && late < 0.05 ? `${light}` : `${light} at ${songAt()}`);
  });
  return { ...show, songAt, lit };
}

test('the lights of a song keep to it from GO on, and over jumps whose sound takes its time', async () => {
  const { services, clock, cue, lit } = openNumber({}, { readies: 1.3, begins: 0.2, tells: 0.5 });
  const { playback, transport } = services;
  const { seek } = transport;
  transport.seek = async (places, asTheyMove) => {
    await new Promise<void>((there) => clock.after(700, there));
    await seek(places, asTheyMove);
  };
  playback.playCue(cue('G'));
  await clock.move(3900);
  assert.equal(lit.join(), '1,2');
  const group = playback.getActiveCue(cue('G')) ?? assert.fail();
  playback.seekActiveBranch(group, 5.5);
  await clock.move(1400);
  assert.equal(lit.join(), '1,2,6');
  playback.pauseCue();
  await clock.move(1000);
  playback.seekActiveBranch(group, 2.9);
  playback.resumeCue();
  await clock.move(2000);
  assert.equal(lit.join(), '1,2,6,3,4');
});

test('a device gets the frame that is due by its song, also when it takes long to begin', async () => {
  const { services, clock, cue, sessions, songAt } = openNumber(mtc, { readies: 1 });
  const { playback, bridge } = services;
  const start = bridge.midiStartMtcOutput;
  bridge.midiStartMtcOutput = async (options) => {
    await new Promise<void>((open) => clock.after(600, open));
    return start(options);
  };
  const assertInStep = () => {
    const [{ frame, paused } = assert.fail()] = sessions.values();
    assert.ok(!paused && Math.abs(frame - 25 * songAt()) < 1.5, `${frame} at ${songAt()} s`);
  };
  playback.playCue(cue('G'));
  await clock.move(1000);
  assert.equal(sessions.size, 0);
  await clock.move(625);
  assertInStep();
  playback.pauseCue();
  await clock.move(1000);
  playback.resumeCue();
  await clock.move(15);
  assertInStep();
});

test('a song is heard after 3 s without its timecode, which joins it once the MIDI system answers', async () => {
  for (const [answersAt, jumpsTo] of [[5000], [5000, 7], [1e9]] as const) {
    const { services, clock, cue, sessions, songAt, journal } = openNumber(mtc, { readies: 1 });
    const { playback, bridge } = services;
    const { midiListOutputs } = bridge;
    bridge.midiListOutputs = async () => {
      await new Promise<void>((answered) => clock.after(answersAt, answered));
      return midiListOutputs();
    };
    playback.playCue(cue('G'));
    await clock.move(4000);
    assert.ok(Math.abs(songAt() - 1) < 0.2, `The song is at ${songAt()}.`);
    const group = playback.getActiveCue(cue('G')) ?? assert.fail();
    if (jumpsTo) playback.seekActiveBranch(group, jumpsTo);
    await clock.move(1025);
    for (const { frame } of sessions.values()) {
      assert.ok(Math.abs(frame - 25 * songAt()) < 1.5, `${frame} at ${songAt()} s`);
    }
    assert.equal(sessions.size, answersAt < 1e9 ? 1 : 0);
    await clock.move(10_000);
    assert.match(journal.join(), /finished song/);
    assert.deepEqual(playback.activeCues(), []);
  }
});

test('a jump ends the cues that the timecode will start again, and no others', async () => {
  const cue = (number: string, more: object) => ({
    ...{ number, type: 'Hold', duration: '00:20', durationSeconds: 20 },
    ...more,
  });
  const at = (value: string) => ({
    startRules: { timecodeTriggerEnabled: true, timecodeTriggerValue: value },
  });
  const show = openControlledShow({
    cues: [{ ...timecode, number: 'tc' }],
    otherCues: [
      cue('early', at('00:00:01:00')),
      cue('sting', at('00:00:03:00')),
      { ...cue('chain', at('00:00:03:05')), type: 'OSC', autoFollow: true },
      cue('follower', {}),
      cue('by hand', at('00:00:05:00')),
    ],
  });
  const { services, clock } = show;
  const { playback, control } = services;
  const running = () => playback.activeCues().map((run) => run.cue.number);
  playback.playCue(show.cue('tc'));
  playback.playCue(show.cue('by hand'));
  await clock.move(4000);
  assert.deepEqual(running(), ['tc', 'by hand', 'early', 'sting', 'follower']);
  const run = playback.getActiveCue(show.cue('tc')) ?? assert.fail();

  const letGo = control.holdTimecode(run);
  control.seekTimecode(run, 0);
  control.seekTimecode(run, 50);
  assert.equal(running().length, 5, 'It is still being dragged.');
  letGo();
  assert.deepEqual(running(), ['tc', 'by hand', 'early']);
  await clock.move(1300);
  assert.deepEqual(running(), ['tc', 'by hand', 'early', 'sting', 'follower']);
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

    // Timecode that is paused while it opens stands at its beginning.
    playback.playCue(cue('1'));
    await clock.move(ms);
    playback.pauseCue();
    await clock.move(500);
    const [active] = playback.activeCues();
    assert.ok(active);
    assert.ok([...sessions.values()].every(({ paused, frame }) => paused && frame === 0));
    playback.resumeCue();
    await clock.move(500);
    const [session, ...others] = sessions.values();
    assert.ok(session && !session.paused && session.frame <= 1 && others.length === 0);
    assert.equal(control.getTimecode(active)?.frame, session.frame);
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
