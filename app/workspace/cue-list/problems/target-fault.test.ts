/*
 * Opens a small show and asks for the fault of single cues by number. `warningsOf` and `faultOf`
 * call each other, so a target's fault travels up to the Play cue that starts it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow, type ShowCue } from '../../../../test/support/run-show';
import type { Cue } from '../../show-model';
import { createTargetFaults } from './target-fault';
import type { CueWarning } from './warnings';

test('a Play cue says why its target can’t play, also one that plays it again', () => {
  const play = (number: string, actionCueId: string): ShowCue => ({
    number,
    name: 'Play',
    type: 'Play',
    actionCueId,
  });
  const { services, cue } = openShow({
    cues: [
      { number: 'song', name: 'Song', type: 'Audio' },
      { number: 'off', name: 'Off', type: 'Hold', armed: false },
      { number: 'wait', type: 'Hold' },
      ...[play('1', 'song'), play('2', 'off'), play('3', 'wait'), play('4', '5'), play('5', '4')],
      { number: '6', type: 'Stop', actionCueId: 'off' },
      { number: '7', type: 'Stop', actionCueId: '9' },
    ],
  });
  const warn = (message: string) => (message ? [{ message } as CueWarning] : []);
  // `faultOf` is set only below; that works because `createTargetFaults` doesn't call `warningsOf`
  // until a cue is asked about.
  const warningsOf = (one: Cue) =>
    one.type === 'Play' ? warn(faultOf(one)) : warn(one.type === 'Audio' ? 'No file' : '');
  const faultOf = createTargetFaults(services, warningsOf);
  // Cue 4 asks 5, which asks 4 again: the circle ends there, and each step back puts its target in
  // front. Cue 6 may point at a disabled cue, since only Play needs a playable target.
  const cases = {
    1: 'song (Song) can’t play: No file',
    2: 'off (Off) can’t play: It is disabled',
    3: '',
    4: '5 (Play) can’t play: 4 (Play) can’t play: It plays this cue again',
    6: '',
    7: 'Action: 9 (Not Found)',
  };
  for (const [number, fault] of Object.entries(cases)) assert.equal(faultOf(cue(number)), fault);
});
