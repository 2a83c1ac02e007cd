import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { createSystemClock } from '../../app/morvane-core/clock';
import { createMidiEngine } from '../../app/morvane-native/midi';
import { showFigure } from './figures';

const LOOPBACK = 'Tavolen Loopback';
const rate = { actualFps: 30_000 / 1001, nominalFps: 30, mtcRateCode: 2, dropFrame: true };
const MS_PER_MESSAGE = 1000 / rate.actualFps / 4;
const app = path.resolve(import.meta.dirname, '../../build/app');

const midi = createMidiEngine(
  path.join(app, 'morvane-native/midi/native/build/Release'),
  createSystemClock(),
);
let sentAt: number[] = [];
midi.onMessage(({ data, timestamp }) => {
  if (data[0] === 0xf1) sentAt.push(timestamp);
});
midi.openInput(LOOPBACK);
midi.openOutput(LOOPBACK);

await showFigure({
  name: 'Delay of 99 in 100 MTC messages, main thread blocked',
  unit: 'ms',
  atMost: 1,
  runs: 3,
  async measure() {
    sentAt = [];
    midi.startMtcOutput({ ...rate, sessionId: 1, deviceId: LOOPBACK, startFrame: 0 });
    for (let block = 0; block < 25; block += 1) {
      const end = performance.now() + 200;
      while (performance.now() < end);
      await wait(5);
    }
    midi.stopMtcOutput(1);
    await wait(20);
    // None leaves early, so the one that leaves first tells when all are due.
    const lateness = sentAt.map((time, i) => time - i * MS_PER_MESSAGE).sort((a, b) => a - b);
    const [first = Number.NaN] = lateness;
    return (lateness[Math.ceil(lateness.length * 0.99) - 1] ?? Number.NaN) - first;
  },
});
midi.closeAllInputs();
midi.closeAllOutputs();
