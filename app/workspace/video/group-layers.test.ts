import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ActiveCue } from '../playback';
import type { Cue, CueList } from '../show-model';
import { liesBelow } from './group-layers';

test('films lie as the rows of the group that plays them together, and later ones above', () => {
  const cues: Cue[] = [];
  const run = (parent: ActiveCue | null, delayIn = 0, groupPlaybackMode?: string) => {
    const cue = { type: groupPlaybackMode ? 'Group' : 'Video', groupPlaybackMode } as Cue;
    cues.push(cue);
    return { cue, parent, begunLengths: { delayIn } } as ActiveCue;
  };
  const show = { homeOf: () => ({ cues }) as unknown as CueList };
  const all = run(null, 0, 'All');
  const [credits, stage] = [run(all, 60), run(all)];
  const playlist = run(all, 0, 'Playlist');
  const [first, second] = [run(playlist), run(playlist)];
  const logo = run(all);
  const another = run(null);
  const cases: [what: string, one: ActiveCue, other: ActiveCue, isBelow: boolean][] = [
    ['an earlier row', stage, logo, true],
    ['a later row', logo, stage, false],
    ['each film of a playlist in an earlier row', second, logo, true],
    ['what begins later, in an earlier row', credits, stage, false],
    ['what it comes to lie above', stage, credits, true],
    ['films that play one by one', first, second, false],
    ['a film of no group', another, logo, false],
    ['the film itself', logo, logo, false],
  ];
  for (const [what, one, other, isBelow] of cases) {
    assert.equal(liesBelow(one, other, show), isBelow, what);
  }
});
