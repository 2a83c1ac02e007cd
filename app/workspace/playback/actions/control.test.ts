/*
 * Plays small shows on the clock of `runShow` and checks what Play, Pause, Stop and Release cues
 * do to their targets. The journal tells what happened to which cue at what second, and the log
 * tells what the control cue said of it. Between them they show both halves of the contract: the
 * target changes as it should, and the show goes on even when the control cue can't act.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  assertNothingLeft,
  runShow,
  type ShowCue,
  type Step,
} from '../../../../test/support/run-show';

/** Delay In until 2, sound until 12, Delay Out until 15. */
const bell = { number: '1', type: 'Audio', duration: '00:10', preWait: '00:02', postWait: '00:03' };
/**
 * The steps that bring the target into a state by second 5, when the control cue is fired. A seek
 * counts from the start of Delay In: at second 1 it goes to 9.5, so the sound ends at 3.5 and
 * Delay Out at 6.5. The stop at 4 fades for 2 seconds and would end at 6.
 */
const states = {
  idle: [],
  delayIn: [[4, 'go', '1']],
  playing: [[0, 'go', '1']],
  paused: [
    [0, 'go', '1'],
    [4, 'pause', '1'],
  ],
  delayOut: [
    [0, 'go', '1'],
    [1, 'seek', '1', 9.5],
  ],
  stopping: [
    [0, 'go', '1'],
    [4, 'stop', '1'],
  ],
} satisfies Record<string, Step[]>;

test('a control cue acts on its target in whatever state that is', async () => {
  /** What the log says of the control cue at 5, and what becomes of its target from then on. */
  const cases: [type: string, state: keyof typeof states, says: string, becomes: string[]][] = [
    ['Play', 'idle', 'dispatched 1', ['7 started', '20 finished', '20 stopped']],
    ['Play', 'delayIn', 'dispatched 1', ['5 refused', '6 started', '19 finished', '19 stopped']],
    ['Play', 'playing', 'dispatched 1', ['5 refused', '15 finished', '15 stopped']],
    ['Play', 'paused', 'dispatched 1', ['5 resumed', '16 finished', '16 stopped']],
    ['Play', 'delayOut', 'dispatched 1', ['5 refused', '6.5 finished', '6.5 stopped']],
    ['Play', 'stopping', 'dispatched 1', ['5 stopped', '7 started', '20 finished', '20 stopped']],
    ['Pause', 'idle', 'target is not running: 1', []],
    ['Pause', 'delayIn', 'dispatched 1', ['5 paused']],
    ['Pause', 'playing', 'dispatched 1', ['5 paused']],
    ['Pause', 'paused', 'dispatched 1', []],
    ['Pause', 'delayOut', 'dispatched 1', ['5 paused']],
    ['Pause', 'stopping', 'dispatched 1', ['6 stopped']],
    ['Stop', 'idle', 'target is not running: 1', []],
    ['Stop', 'delayIn', 'dispatched 1', ['5 stopped']],
    ['Stop', 'playing', 'dispatched 1', ['5 stopped']],
    ['Stop', 'paused', 'dispatched 1', ['5 stopped']],
    ['Stop', 'delayOut', 'dispatched 1', ['5 stopped']],
    ['Stop', 'stopping', 'dispatched 1', ['5 stopped']],
    ['Release', 'idle', 'target is not running: 1', []],
    ['Release', 'delayIn', 'released loop 1', ['6 started', '19 finished', '19 stopped']],
    ['Release', 'playing', 'released loop 1', ['15 finished', '15 stopped']],
    ['Release', 'paused', 'released loop 1', []],
    ['Release', 'stopping', 'released loop 1', ['6 stopped']],
  ];
  // Play on a stopping target ends the old run at 5 and begins a new one: Delay In until 7, sound
  // until 17, Delay Out until 20. Play on a paused one resumes it a second late, so it finishes at
  // 16 and not at 15. A Stop cue ends its target at once, in spite of the stop fade.
  for (const [type, state, says, becomes] of cases) {
    const what = `${type} ${state}`;
    const cue = {
      ...bell,
      stopFadeEnabled: true,
      stopFadeTime: '2',
      loopEnabled: type === 'Release',
    };
    // The space in ' 1' must not keep the target from being found. Cue 3 follows by itself and
    // shows that the control cue has ended.
    const show = await runShow({
      cues: [cue, { number: '2', type, actionCueId: ' 1', autoFollow: true }, hold('3')],
      steps: [...states[state], [5, 'go', '2']],
    });
    const events = show.journal.filter((line) => Number.parseFloat(line) >= 5);
    const ofTarget = events.filter((line) => line.endsWith(' 1'));
    // Shortens the journal's lines to those of the table: '6.500 finished 1' becomes '6.5
    // finished', and '20.000 stopped 1' becomes '20 stopped'.
    assert.deepEqual(
      ofTarget.map((line) => line.replace(/\.?0* (\w+) 1$/, ' $1')),
      becomes,
      what,
    );
    assert.ok(
      show.log.some((line) => line.startsWith(`${type} Cue`) && line.endsWith(says)),
      what,
    );
    // Holds for the rows in which the target isn't running or refuses, too.
    assert.ok(events.includes('5.000 started 3'), `${what}: what follows`);
  }
});

test('a control cue without a target that it can act on says why, and the show goes on', async () => {
  // Numbers are compared as text: '9.0' doesn't find cue 9. Cue 7 stands in both lists, and
  // neither is preferred.
  const cases: [target: string | undefined, says: string][] = [
    [undefined, 'Stop Cue has no Action target'],
    ['None', 'Stop Cue has no Action target'],
    ['9.0', 'Stop Cue target not found: 9.0'],
    ['7', 'Stop Cue target has multiple exact matches: 7'],
    ['S', 'Stop Cue target is not playable: S'],
    ['2', 'Stop Cue cannot target itself: 2'],
  ];
  for (const [actionCueId, says] of cases) {
    const { log, journal } = await runShow({
      cues: [
        { number: '2', type: 'Stop', actionCueId, autoFollow: true },
        hold('3'),
        hold('7'),
        { number: 'S', type: 'Section' },
      ],
      otherCues: [hold('7'), hold('9')],
      steps: [[0, 'go', '2']],
    });
    assert.ok(log.includes(says), says);
    assert.ok(journal.includes('0.000 started 3'), says);
  }
});

test('Play cues start cues of other lists and each other, but never in a circle', async () => {
  const play = (number: number, target: number): ShowCue => ({
    number: `${number}`,
    type: 'Play',
    actionCueId: `${target}`,
  });
  // Cues 1 to 33 each play the next one, and 33 plays the Hold 34. Started from 1, cue 33 has 32
  // cues before it and meets the limit; started by itself, it has none and dispatches 34.
  const chain = Array.from({ length: 33 }, (_, row) => play(row + 1, row + 2));
  const { log, services, cue } = await runShow({
    cues: [...chain, play(101, 102), play(102, 101)],
    otherCues: [hold('34')],
    steps: [
      [0, 'select', '5'],
      [0, 'go', '101'],
      [1, 'go', '1'],
      [2, 'go', '33'],
    ],
  });
  assert.deepEqual(
    log.filter((line) => /cycle|limit|dispatched 34/.test(line)),
    [
      'Play Cue cycle detected at 101',
      'Play Cue recursion limit reached at 33',
      'Play Cue dispatched 34',
    ],
  );
  // Starting a cue of the other list doesn't bring that list into view.
  assert.equal(services.show.visible.cues.includes(cue('1')), true);
});

test('a Play cue leaves the next GO alone, and the last one of a list leads back', async () => {
  const play = (number: string): ShowCue => ({ number, type: 'Play', actionCueId: '1' });
  const cues = [hold('1'), hold('2'), play('3'), hold('4'), play('5')];
  const selectedAfter = async (number: string) => {
    const steps: Step[] = [
      [0, 'select', number],
      [0, 'go', number],
    ];
    const { services } = await runShow({ cues, steps });
    return services.show.visible.selection.current?.number;
  };
  // After cue 3 the selection moves on to 4 as usual, although 1 was played. Cue 5 has nothing
  // behind it, so the selection goes to 2, the cue after its target.
  assert.equal(await selectedAfter('3'), '4');
  assert.equal(await selectedAfter('5'), '2');
});

test('a show may go back for ever, but not without any time passing', async () => {
  const rounds = async (duration: string) => {
    const { journal, log } = await runShow({
      cues: [
        { number: '1', type: 'Hold', duration, autoFollow: true },
        { number: '2', type: 'Play', actionCueId: '1' },
      ],
      steps: [[0, 'go', '1']],
      seconds: 9.5,
    });
    const cycles = log.filter((line) => line === 'Play Cue cycle detected at 2').length;
    return [journal.filter((line) => line.endsWith('started 1')).length, cycles];
  };
  // With a second in each round, cue 1 starts at 0, 1 and so on up to 9, which makes 10 starts in
  // 9.5 seconds. Without any time, the Play cue starts it once more and is then caught on its
  // second turn.
  assert.deepEqual(await rounds('00:01'), [10, 0]);
  assert.deepEqual(await rounds('00:00'), [2, 1]);
});

test('a Stop cue that stops the group it stands in ends once, and nothing comes after it', async () => {
  const show = await runShow({
    cues: [
      {
        number: 'G',
        type: 'Group',
        groupPlaybackMode: 'Playlist',
        autoFollow: true,
        children: [hold('1'), { number: '2', type: 'Stop', actionCueId: 'G' }, hold('3')],
      },
      hold('4'),
    ],
    steps: [[0, 'go', 'G']],
  });
  // Cue 2 gets its turn at 1, when Hold 1 is over. It is stopped along with its group, and must
  // not be reported as finished as well. Neither 3 nor 4 starts, although the group has an auto
  // follow.
  assert.deepEqual(show.journal.slice(-2), ['1.000 stopped 2', '1.000 stopped G']);
  assertNothingLeft(show);
});

function hold(number: string): ShowCue {
  return { number, type: 'Hold', duration: '00:01' };
}
