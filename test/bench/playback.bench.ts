import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { openShow } from '../support/run-show';
import { soak } from '../support/soak';
import { showFigure } from './figures';

/** One GO is too short to be measured alone. */
const REPEATS = 200;

/** A show in which so many of its cues run. */
function showOf(rows: number, running: number) {
  const show = openShow({
    cues: Array.from({ length: rows }, (_, row) => ({
      number: `${row + 1}`,
      type: row < running ? 'Hold' : 'Audio',
      duration: '01:00:00',
    })),
  });
  const { playback, show: model, transport } = show.services;
  const cues = model.active.cues;
  for (const cue of cues.slice(0, running)) playback.playCue(cue);
  const last = cues.at(-1);
  if (!last) throw new Error('There is no cue');

  let startedAt = 0;
  transport.getCuePlaybackAuthority = () => {
    startedAt = performance.now();
    return new Promise(() => {});
  };
  /** Milliseconds from GO until the cue's media is asked for. */
  return function go(): number {
    let sum = 0;
    for (let turn = 0; turn < REPEATS; turn += 1) {
      const pressedAt = performance.now();
      playback.playCue(last, { triggerSource: 'manual' });
      sum += startedAt - pressedAt;
      const active = playback.getActiveCue(last);
      if (active) playback.stopActiveCue(active);
    }
    return sum / REPEATS;
  };
}

const goInBigShow = showOf(10_000, 200);
const goInSmallShow = showOf(10, 0);

await showFigure({
  name: 'GO with 10,000 rows and 200 running cues, beside 10 and none',
  atMost: 5,
  measure: () => goInBigShow() / goInSmallShow(),
});

setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

await showFigure({
  name: 'Memory after 8 hours of show, beside that after one',
  atMost: 1.1,
  runs: 3,
  async measure() {
    const heaps: number[] = [];
    await soak(1, {
      afterHour() {
        collectGarbage();
        heaps.push(process.memoryUsage().heapUsed);
      },
    });
    return (heaps.at(-1) ?? Number.NaN) / (heaps[0] ?? Number.NaN);
  },
});
