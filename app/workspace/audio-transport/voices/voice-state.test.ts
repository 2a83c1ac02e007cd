/*
 * Replays short sequences of steps through `change`, starting from `WAITING`, and compares after
 * each step whether the voice plays. The state is carried from step to step, since the answer
 * depends on whether the voice was already sounding.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { change, WAITING } from './voice-state';

const STEPS = {
  begin: { begun: true },
  pause: { paused: true },
  resume: { paused: false },
  seek: { sought: true },
  arrive: { sought: false },
};

test('a voice that is silent begins nowhere but at the place that was sought last', () => {
  const cases: [steps: string, plays: string][] = [
    ['begin pause resume', 'yes no yes'],
    ['pause begin resume', 'no no yes'],
    ['begin seek arrive', 'yes yes yes'],
    ['begin pause seek resume arrive', 'yes no no no yes'],
    ['begin seek pause resume arrive', 'yes yes no no yes'],
    ['begin seek pause arrive resume', 'yes yes no no yes'],
    ['seek begin arrive', 'no no yes'],
  ];
  for (const [steps, expected] of cases) {
    let state = WAITING;
    const plays = steps.split(' ').map((step) => {
      state = change(state, STEPS[step as keyof typeof STEPS]);
      return state.plays ? 'yes' : 'no';
    });
    assert.equal(plays.join(' '), expected, steps);
  }
});
