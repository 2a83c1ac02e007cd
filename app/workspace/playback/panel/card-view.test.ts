import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow, type ShowCue, type Step, take } from '../../../../test/support/run-show';
import { createEngine } from '../engine';
import { getLifecycleTimes } from '../run/display-clock';
import { getCardView } from './card-view';

/** What stands on the card of a cue: the times and the percent of its bar. */
async function readCard(cues: ShowCue[], number: string, at: number, steps: Step[]) {
  const show = openShow({ cues });
  const engine = createEngine(show.services);
  Object.assign(show.services.playback, engine);
  const begin = show.clock.now();
  for (const step of [[0, 'go', cues[0]?.number ?? ''] as Step, ...steps]) {
    await show.clock.move(begin + step[0] * 1000 - show.clock.now());
    take(show, step);
    await show.clock.move(0);
  }
  await show.clock.move(begin + at * 1000 - show.clock.now());
  const run = engine.getActiveCue(show.cue(number)) ?? assert.fail(`Cue ${number} doesn't run.`);
  const shown = engine.getShownRun(run);
  const { label, current, total, fill } = getCardView(shown, engine.getMoment(shown));
  const elapsed = Math.round(engine.getDisplayTimes(run).elapsed * 10) / 10;
  return `${label}${current} ${total} ${Math.round(fill)}% at ${elapsed}`;
}

test('a card counts the Delay In down, then the media up, and stands still in a pause', async () => {
  const delays = { preWait: '00:05', postWait: '00:03' };
  const bell = { number: '1', type: 'Audio', duration: '00:20', ...delays };
  const group = (groupPlaybackMode: 'All' | 'Playlist' | 'Random'): ShowCue[] => [
    { number: 'G', type: 'Group', groupPlaybackMode, postWait: '00:02', children: [bell] },
  ];
  const alone = [bell];
  const fade = { number: '2', type: 'Fade', actionCueId: '1', fadeGainTime: 4 };
  const cases: [cues: ShowCue[], number: string, at: number, steps: Step[], card: string][] = [
    [alone, '1', 0.8, [], 'Delay In 00:05 Waiting 84% at 0.8'],
    [alone, '1', 9, [[2, 'pause']], 'Delay In 00:03 Waiting 60% at 2'],
    [alone, '1', 5, [], '00:00 -00:23 0% at 5'],
    [alone, '1', 15, [], '00:10 -00:13 43% at 15'],
    [alone, '1', 25, [[15, 'pause']], '00:10 -00:13 43% at 15'],
    [alone, '1', 26, [], '00:21 -00:02 91% at 26'],
    [alone, '1', 7, [[6, 'seek', '1', 12.5]], '00:08 -00:14 37% at 13.5'],
    [group('All'), 'G', 10, [], '00:10 -00:20 33% at 10'],
    [group('All'), '1', 10, [], '00:05 -00:18 22% at 10'],
    [group('Playlist'), '1', 2, [], '00:02 -00:26 7% at 2'],
    [group('Random'), 'G', 10, [], '00:10 -00:18 36% at 10'],
    [[fade, bell], '2', 1, [], '00:01 -00:03 75% at 1'],
    [[fade, bell], '2', 1, [[0.5, 'edit', '2', { fadeGainTime: 9 }]], '00:01 -00:03 75% at 1'],
    [alone, '1', 2, [[1, 'edit', '1', { preWait: '9' }]], 'Delay In 00:03 Waiting 60% at 2'],
  ];
  for (const [cues, number, at, steps, card] of cases) {
    assert.equal(await readCard(cues, number, at, steps), card, `${number} at ${at}`);
  }
});

test('a card counts what plays, whatever its cue is to play the next time', async () => {
  const bell = { number: '1', type: 'Audio', duration: '00:20', preWait: '00:05' };
  const group: ShowCue = {
    ...{ number: 'G', type: 'Group', groupPlaybackMode: 'Playlist' },
    children: [bell, { number: '2', type: 'Audio', duration: '00:10' }],
  };
  const twice: ShowCue = {
    ...{ number: 'T', type: 'Group', groupLoopEnabled: true, groupLoopCount: 2 },
    children: [{ number: '1', type: 'Audio', duration: '00:10' }],
  };
  const other = (at: number): Step => [at, 'edit', '1', { file: '/other', duration: '00:02' }];
  const longer: Step = [2, 'edit', '1', { file: '/other', duration: '00:30' }];
  const forNextRound: Step = [8, 'edit', '1', { file: '/other', duration: '00:30' }];
  const inAll: Step = [6, 'edit', 'G', { groupPlaybackMode: 'All' }];
  const isLonger: Step = [9, 'edit', '2', { duration: '00:40' }];
  const measured: Step = [9, 'edit', '1', { durationSeconds: 45 }];
  const cases: [what: string, cue: ShowCue, number: string, steps: Step[], card: string][] = [
    ['another file', bell, '1', [other(8)], '00:10 -00:10 50% at 15'],
    ['in a pause', bell, '1', [[15, 'pause'], other(15)], '00:10 -00:10 50% at 15'],
    ['before it plays', bell, '1', [longer], '00:10 -00:20 33% at 15'],
    ['undone', bell, '1', [other(6), [8, 'undo'], measured], '00:10 -00:35 22% at 15'],
    ['in a group', group, 'G', [other(8)], '00:15 -00:20 43% at 15'],
    ['another "Playback"', group, 'G', [inAll], '00:15 -00:20 43% at 15'],
    ['in the next round', twice, 'T', [forNextRound], '00:05 -00:25 17% at 5'],
    ['what is still to come', group, 'G', [inAll, other(8), isLonger], '00:15 -00:50 23% at 15'],
  ];
  for (const [what, cue, number, steps, card] of cases) {
    assert.equal(await readCard([cue], number, 15, steps), card, what);
  }
});

test('how long a text is spoken goes by its words', () => {
  for (const [words, seconds] of [
    [5, 3],
    [20, 7],
  ] as const) {
    const show = openShow({ cues: [{ number: '1', type: 'TTS', text: 'word '.repeat(words) }] });
    const run = createEngine(show.services).createActiveCue(show.cue('1'), { start: 1 });
    assert.equal(getLifecycleTimes(run, { now: 0, mediaSeconds: 0 }).total, seconds);
  }
});
