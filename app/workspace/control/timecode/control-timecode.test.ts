import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../../test/support/clock';
import type { MidiMessage } from '../../../bridge/requests/midi';
import { defaultSettings } from '../../../morvane-core/settings/defaults';
import { createControlTimecode } from './control-timecode';

test("the page's time goes on from where its last source has left it", async () => {
  const clock = createHandClock();
  const document = defaultSettings();
  const { timecode } = document.control;
  const { configureControlTimecodeRuntime, getTimecode, mtc } = createControlTimecode({
    clock,
    settings: { document } as never,
  });
  const follow = (enabled: boolean, source: typeof timecode.source) => {
    Object.assign(timecode, { enabled, source });
    configureControlTimecodeRuntime();
  };
  const seen: number[] = [];
  const see = async () => {
    await clock.move(2000);
    seen.push(getTimecode());
  };
  /** 01:02:03 and 12 frames, at 25 a second. */
  const hear = () => {
    for (const data of [0x0c, 0x10, 0x23, 0x30, 0x42, 0x50, 0x61, 0x72]) {
      mtc.hear({ data: [0xf1, data] } as unknown as MidiMessage);
    }
  };

  await see();
  follow(true, 'Internal');
  await see();
  configureControlTimecodeRuntime();
  await see();
  hear();
  follow(false, 'Internal');
  await see();
  follow(true, 'MTC');
  hear();
  await see();
  follow(true, 'Internal');
  await see();
  assert.deepEqual(seen, [0, 2, 4, 4, 3723.48, 3725.48]);
});
