import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ActiveCue } from '../../playback';
import type { Services } from '../../services';
import type { Cue } from '../../show-model';
import type { PlayerGraphs } from '../outputs/player-graphs';
import { levelsOfCue } from './cue-meters';

test('the mix of a native engine is shown for a cue that is alone in it, or plays with its group', () => {
  const mix = [0.5, 0.25];
  const run = (fields: object = {}) =>
    ({ cue: {}, phase: 'playing', pausedAt: null, parent: null, voice: {}, ...fields }) as object;
  const cases: [what: string, song: object, other: object, source: number][] = [
    ['beside a cue without sound', run(), run({ voice: null }), 0.5],
    ['beside a paused song', run(), run({ pausedAt: 1 }), 0.5],
    ['beside another song', run(), run(), 0],
    ['in a group', run({ parent: {} }), run(), 0.5],
    ['paused itself', run({ pausedAt: 1 }), run({ voice: null }), 0],
  ];
  for (const [what, song, other, source] of cases) {
    const services = {
      playback: { getActiveCue: () => song, activeCues: () => [song, other] },
      transport: { getVoice: ({ voice }: ActiveCue & { voice: unknown }) => voice },
    } as unknown as Services;
    const levels = levelsOfCue({} as Cue, mix, services, {} as PlayerGraphs);
    assert.equal(levels.source, source, what);
  }
});
