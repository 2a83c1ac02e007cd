import assert from 'node:assert/strict';
import test from 'node:test';
import { evaluateCueGainEnvelope, normalizeCueGainEnvelopeRuntime } from './gain-envelope';

test('an envelope gives the gain at each position of the media', () => {
  const rising = (interpolation: unknown) => [
    { percent: 100, gainDb: 0 },
    { percent: 0, gainDb: -60, interpolation },
  ];
  const step = [
    { percent: 50, gainDb: -10 },
    { percent: 50, gainDb: 5 },
    { percent: 100, gainDb: 5 },
  ];
  const cases: [keyframes: unknown, seconds: number, duration: number, db: number][] = [
    [rising('linear'), 10, 20, -30],
    [rising('Curve'), 5, 20, -50.625],
    [rising('linear'), 10, 0, -60],
    [[{ percent: 30, gainDb: -6 }], 19, 20, -6],
    [step, 10, 20, -10],
    [step, 10.001, 20, 5],
    [[{ percent: 'far', gainDb: 99 }, null], 0, 20, 10],
    ['none', 5, 20, 0],
    [[], 5, 20, 0],
  ];
  for (const [keyframes, seconds, duration, db] of cases) {
    const cue = { cueEditorGainEnvelope: { keyframes } };
    const { gainDb } = evaluateCueGainEnvelope(cue, seconds, duration);
    assert.ok(Math.abs(gainDb - db) < 1e-9, `${JSON.stringify(keyframes)}: ${gainDb}, not ${db}`);
  }
});

test('keyframes keep their ids, and those without one or with a taken one get their own', () => {
  const keyframes = [{ id: 'a', percent: 9 }, { percent: 3 }, { id: 'a' }];
  const ids = () =>
    normalizeCueGainEnvelopeRuntime({ cueEditorGainEnvelope: { keyframes } }).keyframes.map(
      ({ id }) => id,
    );
  assert.deepEqual(ids(), ['a-2', 'gain-runtime-1', 'a']);
  assert.deepEqual(ids(), ids());
});
