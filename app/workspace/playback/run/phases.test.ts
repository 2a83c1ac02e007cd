import assert from 'node:assert/strict';
import { test } from 'node:test';
import { assertNothingLeft, runShow, type Step } from '../../../../test/support/run-show';
import type { Cue } from '../../show-model';

/** Delay In until 2, media of 4 seconds until 6, Delay Out until 9, then the next cue. */
const cues = (type: string) => [
  { number: '1', type, duration: '00:04', preWait: '00:02', postWait: '00:03', autoFollow: true },
  { number: '2', type: 'Hold', duration: '00:01' },
];

const OTHER = { file: '/other.wav', durationSeconds: 1 };

/** What was heard of the first cue, and when the second one began; null when it never did. */
const cases: [what: string, steps: Step[], heard: string[], next: number | null][] = [
  ['all its phases', [], ['2–6'], 9],
  ['a pause in its Delay In', [pause(1), resume(5)], ['6–10'], 13],
  [
    'two pauses in its media',
    [pause(3), resume(4), pause(5), resume(9)],
    ['2–3', '4–5', '9–11'],
    14,
  ],
  ['a pause in its Delay Out', [pause(8), resume(20)], ['2–6'], 21],
  [
    'a pause and a resume at once',
    [pause(3), resume(3), pause(4), resume(5)],
    ['2–3', '3–4', '5–7'],
    10,
  ],
  ['a seek inside its Delay In', [seek(1, 0)], ['3–7'], 10],
  ['a seek from its Delay In into its media', [seek(1, 5)], ['1–2'], 5],
  ['a seek in its media', [seek(3, 5)], ['2–3', '3–4'], 7],
  ['a seek to its end', [seek(3, 99)], ['2–3'], 3],
  ['a seek from its media into its Delay Out', [seek(3, 7)], ['2–3'], 5],
  ['a seek from its Delay In into its Delay Out', [seek(1, 7)], [], 3],
  ['the same in a pause', [pause(3), seek(4, 7), resume(6)], ['2–3'], 8],
  ['a seek in its Delay Out', [seek(7, 8)], ['2–6'], 8],
  ['a seek back from its Delay Out', [seek(7, 0)], ['2–6'], 10],
  ['a seek in a pause', [pause(3), seek(4, 5), resume(6)], ['2–3', '6–7'], 10],
  ['a seek in a pause of its Delay In', [pause(1), seek(1.5, 5), resume(6)], ['6–7'], 10],
  ['another Delay In is written, and a seek', [edit(1, { preWait: '9' }), seek(1, 0)], ['3–7'], 10],
  [
    'another file is chosen',
    [edit(3, OTHER), pause(4), resume(5), seek(6, 5)],
    ['2–4', '5–6', '6–7'],
    10,
  ],
  [
    'another Delay Out is written, and a seek',
    [edit(7, { postWait: '9' }), seek(7, 8)],
    ['2–6'],
    8,
  ],
  ['a stop in its Delay In', [stop(1)], [], null],
  ['a stop in its media', [stop(3)], ['2–3'], null],
  ['a stop in its Delay Out', [stop(7)], ['2–6'], null],
  ['a stop in a pause', [pause(3), stop(4)], ['2–3'], null],
];

for (const type of ['Audio', 'Video', 'Hold']) {
  test(`a cue goes through its phases: ${type}`, async () => {
    for (const [what, steps, heard, next] of cases) {
      const show = await runShow({ cues: cues(type), steps: [[0, 'go', '1'], ...steps] });
      const started = show.journal.find((line) => line.endsWith('started 2'));
      assert.equal(started ? Number.parseFloat(started) : null, next, `${what}: the next cue`);
      if (type !== 'Hold')
        assert.deepEqual(
          show.players.heard,
          heard.map((span) => `1 ${span}`),
          what,
        );
      assertNothingLeft(show);
    }
  });
}

test('a cue that waits or fades goes on as it began when another time is written', async () => {
  const steps = [pause(3), resume(4), seek(4, 4)];
  for (const [type, fields] of [
    ['Hold', { duration: '60' }],
    ['Fade', { fadeGainTime: 60 }],
  ] as const) {
    const [cue, next] = cues(type);
    assert.ok(cue && next);
    const target = { number: '3', type: 'Audio' };
    const show = await runShow({
      cues: [{ ...cue, fadeGainTime: 4, actionCueId: '3' }, next, target],
      steps: [[0, 'go', '1'], edit(2.5, fields), ...steps],
    });
    const delayOut = type === 'Hold' ? 3 : 0;
    assert.ok(show.journal.includes(`${(6 + delayOut).toFixed(3)} started 2`), type);
  }
});

test('a cue whose sound no longer answers plays on when it is paused, and says so once', async () => {
  const breakEngine: Step = [
    1,
    ({ services: { transport } }) => {
      const refuse = () => Promise.reject(new Error('The engine has gone.'));
      Object.assign(transport, { pause: refuse, resume: refuse });
    },
  ];
  const show = await runShow({
    cues: [{ number: '1', type: 'Audio', duration: '00:04' }],
    steps: [[0, 'go', '1'], breakEngine, pause(2)],
  });
  const end = ['2.000 paused 1', '2.000 resumed 1', '4.000 finished 1', '4.000 stopped 1'];
  assert.deepEqual(show.journal.slice(1), end);
  assert.equal(show.log.filter((line) => line.includes('The engine has gone.')).length, 1);
});

function pause(at: number): Step {
  return [at, 'pause'];
}
function resume(at: number): Step {
  return [at, 'resume'];
}
function stop(at: number): Step {
  return [at, 'stop', '1'];
}
function edit(at: number, fields: Partial<Cue>): Step {
  return [at, 'edit', '1', fields];
}
function seek(at: number, to: number): Step {
  return [at, 'seek', '1', to];
}
