import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { createEngine } from '../../app/workspace/playback/engine';
import { getCardView } from '../../app/workspace/playback/panel/card-view';
import { type Card, createRefresh } from '../../app/workspace/playback/panel/refresh';
import type { Run } from '../../app/workspace/playback/run/run';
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
      // Some wait in their rows.
      preWait: row % 10 === 1 ? '00:30' : '',
    })),
  });
  const engine = createEngine(show.services);
  Object.assign(show.services.playback, engine);
  for (const cue of show.services.show.visible.cues.slice(0, running)) engine.playCue(cue);
  return { ...show, engine };
}

function measureGo(rows: number, running: number) {
  const { playback, show, transport } = showOf(rows, running).services;
  const last = show.visible.cues.at(-1);
  if (!last) throw new Error('There is no cue');

  let startedAt = 0;
  transport.getCuePlaybackAuthority = () => {
    startedAt = performance.now();
    return 'native';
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

const goInBigShow = measureGo(10_000, 200);
const goInSmallShow = measureGo(10, 0);

await showFigure({
  name: 'GO with 10,000 rows and 200 running cues, beside 10 and none',
  atMost: 5,
  measure: () => goInBigShow() / goInSmallShow(),
});

/** Milliseconds that one tick takes, apart from what the browser does with the texts. */
function measureTick(rows: number, running: number): () => number {
  const { engine } = showOf(rows, running);
  const cards = engine
    .activeCues()
    .map((run): [Run, Card] => [run, { refresh: () => getCardView(run, engine.getMoment(run)) }]);
  const tick = createRefresh(engine, new Map(cards));
  return () => {
    const begunAt = performance.now();
    for (let turn = 0; turn < REPEATS; turn += 1) tick();
    return (performance.now() - begunAt) / REPEATS;
  };
}

const tickWithFew = measureTick(100, 20);
const tickWithMany = measureTick(10_000, 200);
const tickInBigShow = measureTick(10_000, 20);

await showFigure({
  name: 'A tick with 200 running cues, beside 20',
  atMost: 12,
  measure: () => tickWithMany() / tickInBigShow(),
});
await showFigure({
  name: 'A tick with 10,000 rows, beside 100',
  atMost: 1.5,
  measure: () => tickInBigShow() / tickWithFew(),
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
