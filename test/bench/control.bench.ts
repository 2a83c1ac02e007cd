import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { formatTimecodeFrameNumber } from '../../app/morvane-core/control/timecode';
import { startTavolen } from '../support/app';
import { startChild } from '../support/child';
import { makeMedia } from '../support/media';
import { freePorts, openOscPeer } from '../support/network';
import { startSoundDevice } from '../support/sound-device';
import { selectCue, withoutStopQuestion } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure } from './figures';
import { createStopwatch, isSilence, isSound } from './time-to-sound';

/** From a message of another machine to the loudspeaker, in a show where every cue listens. */

const RUNS = 20;
const CUES = 5000;
const PREPARED_MS = 1000;

const [port = 0] = await freePorts(1);
const device = await startSoundDevice();
const timeUntil = createStopwatch(await device.record());
const file = await makeMedia({ type: 'wav', seconds: 5, sound: ['steady', 'steady'] });

const listens = (i: number) => ({
  startRules: {
    oscTriggerEnabled: true,
    oscAddress: `/cue/${i}`,
    timecodeTriggerEnabled: true,
    // Later than the benchmark takes.
    timecodeTriggerValue: formatTimecodeFrameNumber(25 * 7200 + i, '25'),
  },
});
const show = path.join(temporaryFolder(), 'control.tavl');
const sound = { type: 'Audio', file, durationSeconds: 5, stopFadeEnabled: false };
const timecode = {
  type: 'Timecode',
  timecodeSource: 'internal',
  timecodeFrameRate: '25',
  timecodeRangeFrom: '00:00:00:00',
  timecodeRangeTo: '10:00:00:00',
};
writeFileSync(
  show,
  JSON.stringify({
    cues: [
      { number: 'sound', name: 'Sound', ...sound, ...listens(0) },
      { number: 'timecode', name: 'Timecode', ...timecode, ...listens(1) },
      ...Array.from({ length: CUES - 2 }, (_, i) => ({
        number: String(i),
        name: `Cue ${i}`,
        type: 'Hold',
        ...listens(i + 2),
      })),
    ],
    projectSettings: {
      network: { profiles: [{ localIp: '127.0.0.1', osc: { inputPort: port } }] },
    },
  }),
);

const app = await startTavolen({
  args: [show],
  environment: device.environment,
  userData: withoutStopQuestion(),
});
const page = await app.page('workspace');
await page.getByText('Show loaded').waitFor();
const desk = await openOscPeer();

async function goBy(start: () => unknown): Promise<number> {
  await selectCue(page, 'Sound');
  await wait(PREPARED_MS);
  const time = await timeUntil(isSound, start);
  await timeUntil(isSilence, () => desk.send(port, '/tavolen/stop_cue/sound'));
  await wait(300);
  return time;
}
const byKey = () => goBy(() => page.keyboard.press('Space'));
const byOsc = () => goBy(() => desk.send(port, '/tavolen/go_cue/sound'));

/** Messages that nothing takes, a thousand a second, from a process of their own. */
const FLOOD = `
  const socket = require('dgram').createSocket('udp4');
  const begin = performance.now();
  let sent = 0;
  setInterval(() => {
    for (; sent < performance.now() - begin; sent += 1) {
      socket.send(Buffer.from('/nobody\\0,\\0\\0\\0'), ${port}, '127.0.0.1');
    }
  }, 2);`;

async function amongOthers(): Promise<number> {
  desk.send(port, '/tavolen/go_cue/timecode');
  const flood = startChild(process.execPath, ['-e', FLOOD], { stdio: 'ignore' });
  const time = await byOsc();
  flood.kill();
  desk.send(port, '/tavolen/stop_cue/timecode');
  await wait(300);
  return time;
}

await showFigure({
  name: 'GO by OSC, beside GO by its key',
  atMost: 1.3,
  runs: RUNS,
  measure: async () => (await byOsc()) / (await byKey()),
});
await showFigure({
  name: 'GO by OSC among 1,000 messages a second, beside it alone',
  atMost: 1.5,
  runs: RUNS,
  measure: async () => (await amongOthers()) / (await byOsc()),
});

desk.end();
await app.close();
await device.end();
