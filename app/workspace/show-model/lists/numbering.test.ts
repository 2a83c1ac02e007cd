import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../../../test/support/cue-outline';
import { numberByRow } from './numbering';

test('a cue without a number gets that of its row, unless another cue of the show has it', () => {
  const unnumbered = { number: '' };
  const cues = cuesOf('a b c d', {
    a: unnumbered,
    b: unnumbered,
    c: { number: '1' },
    d: { number: '', startRules: { oscAddressAuto: true } },
  });
  const others = cuesOf('x', { x: { number: '3' } });
  const numbered = numberByRow(cues, [{ cues }, { cues: others }]);
  const told = [...numbered].map(([{ id }, { number, startRules }]) => [
    id,
    number,
    startRules?.oscAddress,
  ]);
  assert.deepEqual(told, [
    ['b', '2', undefined],
    ['d', '4', '/Tavolen/4/Play'],
  ]);
});
