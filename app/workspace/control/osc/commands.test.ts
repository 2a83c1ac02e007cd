import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openControlledShow } from '../../../../test/support/controlled-show';

const hold = { type: 'Hold', duration: '00:10', durationSeconds: 10 };
const settings = { 'control.osc.send': true };

test('devices lead the visible list by numbers, and hear what becomes of it', async () => {
  const show = openControlledShow({
    cues: [
      { ...hold, number: '1' },
      { ...hold, number: 'Rain 2' },
      { ...hold, number: '3' },
      { ...hold, number: '3' },
      { ...hold, number: '٣' },
      { ...hold, number: '٧٠' },
    ],
    otherCues: [{ ...hold, number: '9' }],
    settings,
  });
  const { services, clock, osc, told } = show;
  const steps: [address: string, told: string[]][] = [
    ['/tavolen/go_cue/rain%202', ['cue/Rain%202/started']],
    ['/morvane/pause_cue/Rain%202', ['cue/Rain%202/paused']],
    ['/morvane/pause_cue/Rain%202', []],
    ['/tavolen/resume_cue/Rain%202', ['cue/Rain%202/resumed']],
    ['/tavolen/stop_cue/Rain%202', ['cue/Rain%202/stopped']],
    ['/tavolen/stop_cue/1', ['error/cue_not_running/1']],
    ['/tavolen/go_cue/70', ['cue/%D9%A7%D9%A0/started']],
    ['/tavolen/stop_cue/70', ['cue/%D9%A7%D9%A0/stopped']],
    ['/tavolen/go_cue/9', ['error/cue_not_found/9']],
    ['/tavolen/go_cue/x%20y', ['error/cue_not_found/x%2520y']],
    ['/tavolen/go_cue/3', ['error/duplicate_cue_number/3', 'cue/3/started']],
    ['/tavolen/Jump', ['error/invalid_command/jump']],
    ['/tavolen/error/invalid_command/jump', []],
    ['/morvane/cue/3/started', []],
  ];
  for (const [address, expected] of steps) {
    told.length = 0;
    osc(address);
    await clock.move(10);
    const both = expected.flatMap((what) => [`/tavolen/${what}`, `/morvane/${what}`]);
    assert.deepEqual(told, both, address);
  }
  // A flood of mistakes isn't answered by another one.
  told.length = 0;
  for (let i = 0; i < 1000; i += 1) osc('/tavolen/jump');
  assert.ok(told.length <= 100, `${told.length} answers`);
  await clock.move(1000);
  osc('/tavolen/last');
  assert.equal(told.at(-1), '/morvane/error/invalid_command/last');

  assert.equal(services.playback.activeCues()[0]?.cue, services.show.visible.cues[2]);
  assert.equal(services.show.visible.selection.current, services.show.visible.cues[3]);

  // Without feedback a mistake is answered all the same; without outside triggers nothing happens.
  services.settings.set('control.osc.send', false, 'test');
  told.length = 0;
  osc('/tavolen/stop_cue/3');
  osc('/tavolen/stop_cue/3');
  await clock.move(10);
  assert.deepEqual(told, ['/tavolen/error/cue_not_running/3', '/morvane/error/cue_not_running/3']);
  services.settings.set('control.externalTriggers.enabled', false, 'test');
  osc('/tavolen/go');
  osc('/tavolen/jump');
  await clock.move(10);
  assert.deepEqual([services.playback.activeCues().length, told.length], [0, 2]);
});
