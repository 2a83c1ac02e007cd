import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openControlledShow } from '../../../../test/support/controlled-show';
import {
  assertNothingLeft,
  openShow,
  runShow,
  type Step,
  take,
} from '../../../../test/support/run-show';
import { getCueRuntimeMessage, getCueRuntimeState } from '../../show-model';

/** A file that is ready after 1 s, and heard after 2 s. */
const slow = { readies: 1, begins: 1 };
const inEachWait = [0.5, 1.5];

const run = (type: string, steps: Step[], fails?: string) =>
  runShow({
    cues: [
      { number: '1', type, duration: '00:04', autoFollow: true, file: '/show/bell.wav' },
      { number: '2', type: 'Hold', duration: '00:01' },
    ],
    media: { 1: { ...slow, fails } },
    steps: [[0, 'go', '1'], ...steps],
  });

for (const type of ['Audio', 'Video']) {
  test(`a cue that is being readied does as it is told: ${type}`, async () => {
    for (const at of inEachWait) {
      const ends: Step[] = [
        [at, 'stop', '1'],
        [at, 'cut', '1'],
        [at, 'stopAll'],
        [at, 'shutdown'],
      ];
      for (const end of ends) {
        const show = await run(type, [end]);
        const what = `${end[1]} at ${at}`;
        assert.deepEqual(show.players.heard, [], what);
        assert.deepEqual(show.journal, [`${at.toFixed(3)} stopped 1`], what);
        assertNothingLeft(show, what);
      }

      const paused = await run(type, [
        [at, 'pause'],
        [10, 'resume'],
      ]);
      const [heard = ''] = paused.players.heard;
      assert.ok(Number.parseFloat(heard.slice(2)) >= 10, `paused at ${at}, heard ${heard}`);
      assert.equal(paused.players.heard.length, 1);
      assert.match(paused.journal.join(), /finished 1.*started 2/);

      const moved = await run(type, [[at, 'seek', '1', 3]]);
      const [, from, to] = moved.players.heard.at(-1)?.match(/1 (.+)–(.+)/) ?? [];
      assert.equal(Number(to) - Number(from), 1, `moved at ${at}`);
    }
  });

  test(`a file that can't be played stands on its row, and GO tries again: ${type}`, async () => {
    const show = await run(type, [[20, 'go', '1']], 'No such file');
    const row = show.cue('1');
    assert.deepEqual(show.players.heard, []);
    assertNothingLeft(show);
    assert.match(getCueRuntimeMessage(row), /bell\.wav.*No such file/);
    assert.equal(getCueRuntimeState(row), 'ERROR');
    assert.equal(show.journal.filter((line) => line.endsWith('stopped 1')).length, 2);
  });
}

test('a Video cue that another one stops as it starts is neither heard nor seen', async () => {
  const stop = { number: '2', type: 'Stop', actionCueId: 'G' };
  const show = openShow({
    cues: [{ number: 'G', type: 'Group', children: [{ number: '1', type: 'Video' }, stop] }],
  });
  const { services, clock, players, cue } = show;
  services.playback.playCue(cue('G'));
  await clock.move(0);
  assert.deepEqual([players.heard, players.seen], [[], []]);
  assertNothingLeft(show);
});

test('a cue whose length nobody knows yet begins at its In point all the same', async () => {
  const cueEditorMarkers = { in: 50, out: 100, markers: [] };
  const { services, clock, players, cue } = openShow({
    cues: [{ number: '1', type: 'Audio', cueEditorMarkers }],
  });
  const { media, show, playback } = services;
  media.updateCueDurationFromSource = async ([found]) => {
    await new Promise<void>((resolve) => clock.after(1000, resolve));
    if (found) show.edit({ unsaved: false }, (write) => write.cue(found, { durationSeconds: 8 }));
  };
  playback.playCue(cue('1'));
  await clock.move(20_000);
  assert.deepEqual(players.heard, ['1 1–5']);
});

test('timecode that is moved into its Delay Out while its device opens ends there', async () => {
  const midi = { id: 'desk', name: 'Desk', enabled: true, send: true, outputName: 'Pad' };
  const show = openControlledShow({
    cues: [
      {
        number: '1',
        type: 'Timecode',
        timecodeSource: 'mtc',
        timecodeMidiProfileId: 'desk',
        timecodeFrameRate: '25',
        timecodeRangeFrom: '00:00:00:00',
        timecodeRangeTo: '00:00:10:00',
        postWait: '2',
      },
    ],
    settings: { 'control.midi.profiles': [midi] as never },
  });
  await show.clock.move(0);
  take(show, [0, 'go', '1']);
  await show.clock.move(5);
  take(show, [0, 'seek', '1', 11]);
  await show.clock.move(5000);
  assert.deepEqual(show.journal, ['1.005 finished 1', '1.005 stopped 1']);
  assert.equal(getCueRuntimeState(show.cue('1')), 'READY');
});
