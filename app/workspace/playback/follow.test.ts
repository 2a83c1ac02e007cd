import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  type RunningShow,
  runShow,
  type ShowCue,
  type Step,
  showOtherList,
} from '../../../test/support/run-show';

const stays = { type: 'Hold', duration: '00:01' };
const cues: ShowCue[] = [
  { number: '1', type: 'Hold', duration: '00:05', autoFollow: true },
  { number: '2', ...stays },
  { number: '3', ...stays },
  { number: '4', ...stays },
];

function addRowAbove({ services: { show } }: RunningShow): void {
  const [first, ...rest] = show.visible.cues;
  if (!first) return;
  const added = { ...first, id: 'added', number: 'added' };
  show.edit({ undo: 'Add' }, (write) => write.rows(show.visible, [added, first, ...rest]));
}

test('the cue that stands behind now follows, once', async () => {
  const cases: [what: string, steps: Step[], next: string | null][] = [
    ['nothing changed', [], '2'],
    ['the next one is disabled', [[1, 'edit', '2', { armed: false }]], '3'],
    ['it was moved', [[1, 'move', '1', '4']], '4'],
    ['a row was added above', [[1, addRowAbove]], '2'],
    [
      'that was taken back',
      [
        [1, addRowAbove],
        [2, 'undo'],
      ],
      '2',
    ],
    ['the next one was deleted', [[1, 'delete', '2']], '3'],
    ['it was deleted', [[1, 'delete', '1']], null],
    [
      'that was taken back',
      [
        [1, 'delete', '1'],
        [2, 'undo'],
      ],
      '2',
    ],
    ['it follows no longer', [[1, 'edit', '1', { autoFollow: false }]], null],
    ['another list is visible', [[1, showOtherList]], '2'],
  ];
  for (const [what, steps, next] of cases) {
    const { journal } = await runShow({ cues, steps: [[0, 'go', '1'], ...steps] });
    const started = journal.filter((line) => line.includes('started')).slice(1);
    assert.deepEqual(started, next ? [`5.000 started ${next}`] : [], what);
  }
});

test('a deleted cue that waits for its time never starts, one that runs plays on', async () => {
  const waiting = { number: '1', ...stays, preWait: '00:02' };
  const show = await runShow({
    cues: [waiting],
    steps: [
      [0, 'go', '1'],
      [1, 'delete', '1'],
    ],
  });
  assert.deepEqual(show.journal, ['2.000 stopped 1']);
  const { players } = await runShow({
    cues: [{ number: '1', type: 'Audio', duration: '00:05' }],
    steps: [
      [0, 'go', '1'],
      [1, 'delete', '1'],
    ],
  });
  assert.deepEqual(players.heard, ['1 0–5']);
});

test('GO moves the selection to what needs the next one', async () => {
  const selectedAfter = async (number: string, steps: Step[] = []) => {
    const { services } = await runShow({ cues, steps: [...steps, [0, 'go', number]] });
    return services.show.visible.selection.current?.number;
  };
  assert.equal(await selectedAfter('1'), '3');
  assert.equal(await selectedAfter('3'), '4');
  assert.equal(await selectedAfter('4', [[0, 'select', '4']]), '4', 'the last one stays');
  assert.equal(await selectedAfter('2', [[0, 'edit', '2', { armed: false }]]), '3');
});

test('a cue in a folded group, started from outside, selects what is seen behind the group', async () => {
  const children = [
    { number: 'G1', ...stays },
    { number: 'G2', ...stays },
  ];
  const { services } = await runShow({
    cues: [{ number: 'G', type: 'Group', collapsed: true, children }, ...cues],
    steps: [[0, ({ services, cue }) => services.playback.playCue(cue('G1'))]],
  });
  assert.equal(services.show.visible.selection.current?.number, '1');
});

test('GO of a Section plays what comes after it, and refusals stand in the log', async () => {
  const { journal } = await runShow({
    cues: [{ number: 'S', type: 'Section' }, ...cues],
    steps: [
      [0, 'go', 'S'],
      [1, 'go', '1'],
      [2, 'edit', '4', { armed: false }],
      [2, 'go', '4'],
    ],
    seconds: 3,
  });
  assert.deepEqual(journal, [
    '0.000 refused S',
    '0.000 started 1',
    '1.000 refused 1',
    '2.000 refused 4',
  ]);
});

test('all that a GO leads to by itself comes of one start, until another GO calls for it', async () => {
  const long = { type: 'Hold', duration: '01:00' };
  const told: string[] = [];
  const tell = ({ services: { playback } }: RunningShow) => {
    const active = playback.activeCues().filter(({ cue }) => cue.number !== 'timecode');
    told.push(active.map(({ cue, start }) => `${cue.number} ${start}`).join(', '));
  };
  await runShow({
    cues: [
      { number: 'play', type: 'Play', actionCueId: 'sky', autoFollow: true },
      { number: 'follows', ...long },
      {
        number: 'sky',
        type: 'Group',
        groupPlaybackMode: 'Playlist',
        groupLoopEnabled: true,
        groupLoopMode: 'Infinite',
        children: [{ number: 'turn', type: 'Hold', duration: '00:02' }],
      },
      { number: 'called', ...long },
      { number: 'timecode', type: 'Timecode', timecodeRangeTo: '00:01:00:00' },
    ],
    steps: [
      [0, 'go', 'play'],
      [3, tell],
      [3, 'go', 'sky'],
      [5, tell],
      [5, 'go', 'timecode'],
      [
        5,
        ({ services: { playback }, cue }) =>
          playback.playCue(cue('called'), {
            startedBy: playback.getActiveCue(cue('timecode')),
          }),
      ],
      [5, tell],
    ],
    seconds: 6,
  });
  assert.deepEqual(told, [
    'sky 1, follows 1, turn 1',
    'sky 2, follows 1, turn 2',
    'sky 2, follows 1, turn 2, called 4',
  ]);
});
