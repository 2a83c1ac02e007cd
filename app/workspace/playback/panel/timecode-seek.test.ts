import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { createEngine } from '../engine';
import { createTimecodeSeek } from './timecode-seek';

test('while timecode is dragged, only the newest place waits, and what a device makes of it is checked', async () => {
  const show = openShow({ cues: [{ number: '1', type: 'Timecode' }] });
  const { services, clock, cue, log } = show;
  const engine = createEngine(show.services);
  Object.assign(show.services.playback, engine);
  const asked: number[] = [];
  services.watchdogLog = () => {};
  services.control.holdTimecode = () => () => {};
  services.control.seekTimecode = (_run, frame) => {
    asked.push(frame);
    return new Promise((answer) => clock.after(100, () => answer(frame === 200 ? 195 : frame + 1)));
  };
  const range = { source: 'mtc', frameRate: '25', frame: 0, fromFrame: 100, toFrame: 200 } as const;
  const seek = createTimecodeSeek(engine, engine.createActiveCue(cue('1'), { start: 1 }));

  for (const frame of [20, 120.5, 150, 900]) seek.seekTo(frame, range);
  assert.equal(seek.getPreview(), 200);
  await clock.move(50);
  seek.letGo();
  assert.equal(seek.getPreview(), 200, 'It is still on its way.');
  await clock.move(1000);
  assert.deepEqual(asked, [100, 200]);
  assert.deepEqual(log, ['Timecode seek error: MTC seek reported frame 195 instead of 200']);
  assert.equal(seek.getPreview(), null);
});
