/*
 * Runs Fade cues on the clock of `runShow` and checks the source level of their target, their end
 * and what follows them. Levels are read from the mixer by steps set between the others, and ends
 * from the journal and the log. The later tests are about a Fade that loses its target: to another
 * Fade, to a level set by hand, to a deletion, or because the target is over before the Fade
 * begins.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  assertNothingLeft,
  type RunningShow,
  runShow,
  type ShowCue,
  type Step,
} from '../../../../test/support/run-show';

/**
 * Cue 4 has no level of its own and therefore goes to silence, -100 dB. Its time of 0 makes it do
 * so at once.
 */
const cues = [
  { number: '1', type: 'Audio', duration: '01:00' },
  { number: '2', type: 'Fade', actionCueId: '1', fadeGainDb: -20, fadeGainTime: 2 },
  { number: '3', type: 'Fade', actionCueId: '1', fadeGainDb: 0, fadeGainTime: 1 },
  { number: '4', type: 'Fade', actionCueId: '1', fadeGainTime: 0 },
];

// The target needn't be running, since its source level can be set beforehand. The last case
// starts it all the same: a Fade to silence of a cue that isn't part of a run would leave the
// level alone.
test('a Fade cue takes its target to a level on a straight line, and moves with its own clock', async () => {
  /** The level of the target, in whole dB, at some seconds. */
  const cases: [what: string, steps: Step[], levels: Record<number, number>][] = [
    ['alone', [], { 1: -10, 2: -20, 9: -20 }],
    [
      'paused',
      [
        [1, 'pause'],
        [5, 'resume'],
      ],
      { 4: -10, 5.5: -15, 9: -20 },
    ],
    ['sought', [[0.5, 'seek', '2', 1.5]], { 0.5: -15, 1: -20 }],
    ['sought beyond its end', [[0.5, 'seek', '2', 9]], { 0.5: -20, 9: -20 }],
    ['stopped', [[1, 'stop', '2']], { 9: -10 }],
    ['taken over', [[1, 'go', '3']], { 1.5: -5, 9: 0 }],
    [
      'at once, to silence',
      [
        [0.5, 'go', '1'],
        [1, 'go', '4'],
      ],
      { 1: -100, 9: -100 },
    ],
  ];
  // In the paused case 1 second passes before the pause and half a second after it: 1.5 of 2
  // seconds on the way to -20 is -15. The Fade that takes over begins at the -10 it finds and is
  // at -5 half a second later.
  for (const [what, steps, levels] of cases) {
    const seen: Record<number, number> = {};
    const look = Object.keys(levels)
      .map(Number)
      .map(
        (at): Step => [
          at,
          ({ services, cue }: RunningShow) => {
            seen[at] = Math.round(services.mixer.getEffectiveCueSourceMixerDb(cue('1')));
          },
        ],
      );
    // The sort is stable, so a look at the same second as another step comes after it and sees its
    // effect.
    const show = await runShow({
      cues,
      steps: [[0, 'go', '2'] as Step, ...steps, ...look].sort(([a], [b]) => a - b),
    });
    assert.deepEqual(seen, levels, what);
    assertNothingLeft(show, what);
  }
});

test('a Fade cue into which a jump leads waits for the sounds that are on their way', async () => {
  const [song, fade] = cues;
  const children = [song, { ...fade, preWait: '00:20' }] as ShowCue[];
  const levels: number[] = [];
  const look = ({ services, cue }: RunningShow) =>
    levels.push(Math.round(services.mixer.getEffectiveCueSourceMixerDb(cue('1'))));
  const delaySeeks = ({ clock, services: { transport } }: RunningShow) => {
    // The real function is kept first, because the delayed one that replaces it has to call it.
    const { seek } = transport;
    transport.seek = async (...sought) => {
      await new Promise<void>((there) => clock.after(1000, there));
      await seek(...sought);
    };
  };
  await runShow({
    cues: [{ number: 'G', type: 'Group', children }],
    steps: [
      [0, delaySeeks],
      [0, 'go', 'G'],
      [2, 'seek', 'G', 21],
      [2.9, look],
      [3.1, look],
    ],
  });
  // The jump to 21 lands 1 second into the Fade, which begins at 20. The seek arrives at 3, and
  // until then the Fade stands still. At 3.1 it is 1.1 seconds in: 1.1 / 2 * -20 is -11.
  assert.deepEqual(levels, [0, -11]);
});

test('a Fade cue ends when another one takes its target over, or when that is deleted', async () => {
  const cases: [step: Step, log: string | undefined][] = [
    [[1, 'go', '3'], 'Fade Cue superseded'],
    [[1, 'delete', '1'], undefined],
  ];
  for (const [step, says] of cases) {
    const { journal, log } = await runShow({ cues, steps: [[0, 'go', '2'], step] });
    // A missing end becomes NaN, which fails the comparison below, too.
    const end = journal.find((line) => line.endsWith('finished 2')) ?? '';
    // The Fade looks for its target and its rival at steps of 33 ms, so it may notice up to that
    // much after second 1.
    assert.ok(Number.parseFloat(end) < 1.04, end);
    assert.equal(
      log.find((line) => /superseded|completed 1/.test(line)),
      says,
    );
  }
});

test('nothing follows a Fade that another one takes over, but its group and a hand go on', async () => {
  const rain = { number: 'rain', type: 'Audio', duration: '01:00' };
  const out = { number: 'out', type: 'Fade', actionCueId: 'rain', fadeGainTime: 4 };
  const stop = { number: 'stop', type: 'Stop', actionCueId: 'rain' };
  const up = { number: 'up', type: 'Fade', actionCueId: 'rain', fadeGainDb: 0, fadeGainTime: 1 };
  const inList: ShowCue[] = [
    rain,
    { ...out, autoFollow: true },
    stop,
    up,
    { ...rain, number: 'end' },
  ];
  const playlist: ShowCue = {
    number: 'G',
    type: 'Group',
    groupPlaybackMode: 'Playlist',
    children: [out, stop],
  };
  // A level set by hand doesn't end the Fade. It runs out its time without moving the level, so
  // its follower comes at 5, just as planned.
  const byHand = ({ services, cue }: RunningShow) =>
    services.mixer.setCueSourceMixerDb(cue('rain'), -10);
  const cases: [
    what: string,
    cues: ShowCue[],
    steps: Step[],
    stopped: number | null,
    next: string,
  ][] = [
    ['GO', inList, [go(1, 'out'), go(2, 'up')], null, 'end'],
    [
      'a pad',
      inList,
      [
        go(1, 'out'),
        [
          2,
          ({ services, cue }) =>
            services.playback.playCue(cue('up'), { suppressSelectionAdvance: true }),
        ],
      ],
      null,
      'up',
    ],
    ['in a Playlist', [rain, playlist, up], [go(1, 'G'), go(2, 'up')], 2, 'up'],
    ['a hand', inList, [go(1, 'out'), [2, byHand]], 5, 'up'],
    [
      'GO in a pause, and then a hand',
      inList,
      [go(1, 'out'), [1.5, 'pause'], go(2, 'up'), [2.5, byHand], [3, 'resume']],
      null,
      'end',
    ],
  ];
  // The Fade `out` runs from 1 to 5 and leads to the Stop cue. When `up` takes over at 2, that
  // Stop would cut off the sound just brought back, so in the list it isn't started. A Playlist
  // has to go on to its next child and does stop the sound at 2. The pause case shows that a hand
  // on the level doesn't undo an earlier takeover.
  for (const [what, cues, steps, stopped, next] of cases) {
    const { journal, log, services } = await runShow({
      cues,
      steps: [go(0, 'rain'), ...steps],
      seconds: 9,
    });
    const end = journal.find((line) => line.endsWith('stopped rain'));
    // Rounded down, since a takeover is noticed a few milliseconds late.
    assert.equal(end ? Math.floor(Number.parseFloat(end)) : null, stopped, what);
    assert.equal(log.includes('Follow: stop stop did not start'), stopped === null, what);
    assert.equal(services.show.visible.selection.current?.number, next, what);
  }
});

function go(at: number, cue: string): Step {
  return [at, 'go', cue];
}

// Cue 1 is over at 1, so the Fade at 3 has nothing to act on. It still lasts its 2 seconds, and
// cue 3 starts at 5.
test('a Fade to silence of a cue that is over says so, and takes its time all the same', async () => {
  const { journal, log } = await runShow({
    cues: [
      { number: '1', type: 'Audio', duration: '00:01' },
      { number: '2', type: 'Fade', actionCueId: '1', fadeGainTime: 2, autoFollow: true },
      { number: '3', type: 'Hold' },
    ],
    steps: [
      [0, 'go', '1'],
      [3, 'go', '2'],
    ],
  });
  assert.ok(journal.includes('5.000 started 3'));
  assert.ok(log.includes('Fade Cue target is not running: 1'));
});

// The refusal is an entry in the log and not an error that ends the show.
test('only what has a source level can be faded', async () => {
  const { log } = await runShow({
    cues: [
      { number: '1', type: 'Hold' },
      { number: '2', type: 'Fade', actionCueId: '1' },
    ],
    steps: [[0, 'go', '2']],
  });
  assert.ok(log.includes('Fade Audio Gain Cue target does not support Source Mixer gain.'));
});
