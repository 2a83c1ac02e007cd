import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import { type Cue, normalizeCueType } from '../../show-model';
import { getRowView, type RowSurroundings, type RowView } from './row-view';

const ALONE: RowSurroundings = {
  selected: '',
  state: 'READY',
  message: '',
  active: undefined,
  warnings: [],
  scan: null,
  target: '',
  playing: null,
  isInPlaylist: false,
};
const running = { isGroup: false, phase: 'playing', pausedAt: null } as const;

test('a row says what its cue is and does', () => {
  const cases: [Partial<Cue>, Partial<RowSurroundings>, Partial<RowView>][] = [
    [{}, {}, { type: '⏳', transport: '', follow: '✗', delayIn: '00:00', fold: '' }],
    [{ type: 'Release' }, {}, { type: '⤴', follow: 'R', followTitle: 'Release loop cue' }],
    [
      { type: normalizeCueType('Laser'), preWait: '3661.4' },
      {},
      { type: '●', delayIn: '01:01:01' },
    ],
    [{ type: 'Group', collapsed: true }, {}, { type: '📁', fold: 'folded' }],
    [{ type: 'Audio', loopMode: 'On' }, {}, { follow: '↻', followTitle: 'Loop' }],
    [{ type: 'Video', loopEnabled: true }, { isInPlaylist: true }, { follow: '✓↻' }],
    [{ type: 'Group', groupLoopMode: 'Infinite' }, {}, { follow: '↻' }],
    [{ loop: true, autoFollow: true }, {}, { follow: '✓' }],
    [{}, { isInPlaylist: true }, { follow: '✓' }],
    [{}, { active: running }, { transport: '▶', transportClass: '' }],
    [{}, { active: { ...running, phase: 'delay-in' } }, { transportClass: 'is-waiting' }],
    [{}, { active: { ...running, pausedAt: 5 } }, { transport: '⏸', transportClass: 'is-paused' }],
    [{}, { active: running, state: 'STOPPING' }, { transport: '⏳ ■' }],
    [{}, { state: 'ERROR', message: 'Gone' }, { transport: '❗', message: 'Gone' }],
    [{ color: 'red;x' }, {}, { color: '#8b949e' }],
    [
      { type: 'Section', preWait: '5', duration: '9' },
      { active: running },
      { type: '', transport: '', delayIn: '', duration: '', follow: '', isSection: true },
    ],
    [
      {},
      {
        warnings: [
          { code: 'osc_action', title: 'No File', message: '' },
          { code: 'midi_action', title: 'Output', message: 'Offline' },
        ],
      },
      { warnings: 'No File / Offline' },
    ],
  ];
  for (const [fields, around, expected] of cases) {
    const [cue] = cuesOf('a', { a: fields });
    const view = getRowView(cue as Cue, { ...ALONE, ...around });
    assert.deepEqual({ ...view, ...expected }, view, JSON.stringify([fields, around]));
  }
});
