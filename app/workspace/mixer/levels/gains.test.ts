import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Cue } from '../../show-model';
import { getCueStereoRoutingGains, getVoiceOutputGains } from './gains';

function cueWith(fields: Record<string, unknown>): Cue {
  return { id: 'cue', type: 'Audio', ...fields } as unknown as Cue;
}

function table(...rows: Record<string, unknown>[]): Cue {
  return cueWith({ mixerOutputRouting: rows });
}

test("a voice reaches the outputs that the cue's table names, whoever has written it", () => {
  const silent = { output: 1, leftSource: '0', rightSource: '0' };
  const cases: [what: string, cue: Cue, left: number[], right: number[]][] = [
    ['no table', cueWith({}), [1], [0, 1]],
    ['one source into one output', table(silent, { output: 4, leftSource: '2' }), [], [0, 1, 0, 1]],
    ['both boxes the same', table({ output: 1, leftSource: '1', rightSource: '1' }), [2], [0, 1]],
    ['a silent trim', table({ output: 1, leftSource: '1', gainDb: -60 }), [], [0, 1]],
    ['older names', table({ output: '1', left: '1', right: '0', db: '-∞' }), [], [0, 1]],
    ['a table of the mixer', cueWith({ mixer: { outputRoutes: [silent] } }), [], [0, 1]],
    ['what is no table', cueWith({ mixerOutputRouting: 'none' }), [1], [0, 1]],
    ['what is no row', table(null as never, { output: 99, leftSource: '1' }), [1], [0, 1]],
  ];
  for (const [what, cue, left, right] of cases) {
    assert.deepEqual(getVoiceOutputGains(cue, 1), { left, right }, what);
  }
});

test('the level that older shows have of a group counts, and nothing gets louder than +10 dB', () => {
  assert.deepEqual(getVoiceOutputGains(cueWith({ mixerGroupDb: -20 }), 0.5).left, [0.05]);
  const loud = getVoiceOutputGains(table({ output: 1, leftSource: '1', gainDb: 10 }), 10 ** 0.5);
  assert.ok(Math.abs((loud.left[0] ?? 0) - 10 ** 0.5) < 1e-9);
});

test('on a stereo device each side goes by the output that it is assigned to', () => {
  const quiet = { output: 3, leftSource: '1', gainDb: -20 };
  const cases: [what: string, fields: Record<string, unknown>, left: number, right: number][] = [
    ['nothing assigned', {}, 1, 1],
    ['another output', { mixerAssignLeft: '3', mixerOutputRouting: [quiet] }, 0.1, 1],
    ['an output that nothing reaches', { mixerAssignRight: '7' }, 1, 0],
    ['no output', { mixerAssignLeft: '0' }, 0, 1],
    ['no output, as older shows say it', { routing: { assignments: { L: [] } } }, 0, 1],
    ['an emptied field', { mixerAssignLeft: '' }, 1, 1],
    ['mono', { sourceChannelCount: 1, mixerAssignLeft: '0' }, 0, 0],
  ];
  for (const [what, fields, left, right] of cases) {
    const gains = getCueStereoRoutingGains(cueWith(fields), 1);
    assert.deepEqual(gains, { left, right }, what);
  }
});
