import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  clampCueSourceMixerDb,
  dbToLinear,
  formatCueSourceMixerDb,
  formatDbValue,
  formatMasterDb,
  normalizeDbValue,
  readTypedDb,
} from './levels';

test('levels are read however they are written', () => {
  const cases: [value: unknown, mixer: number, source: number][] = [
    ['-∞', -60, -100],
    ['−∞', -60, -100],
    ['∞', -60, -100],
    ['−12', -12, -12],
    ['-6 dB', -6, -6],
    ['+3', 3, 3],
    ['-.5', -0.5, -0.5],
    [25, 10, 10],
    [1e-7, 1e-7, 1e-7],
    ['loud', -7, -7],
    [undefined, -7, -7],
    [Number.NaN, -7, -7],
  ];
  for (const [value, mixer, source] of cases) {
    assert.equal(normalizeDbValue(value, -7), mixer, `${value}`);
    assert.equal(clampCueSourceMixerDb(value, -7), source, `${value}`);
  }
});

test('what is typed is a level, silence, or nothing that a cue could get', () => {
  const cases: [text: string, db: number | undefined][] = [
    [' −6.5 dB', -6.5],
    ['+.5', 0.5],
    ['-٦', -6],
    ['-∞', -100],
    ['Inf', -100],
    ['−∞-6', undefined],
    ['loud', undefined],
    ['', undefined],
  ];
  for (const [text, db] of cases) assert.equal(readTypedDb(text), db, text);
});

test('levels become gains, and silence is silent', () => {
  for (const [db, gain] of [
    [-60, 0],
    [-75, 0],
    [0, 1],
    [-6, 0.5012],
    [20, 3.1623],
  ] as const) {
    assert.ok(Math.abs(dbToLinear(db) - gain) < 1e-4, `${db}`);
  }
});

test('levels are shown with one decimal', () => {
  const shown = (db: number) => [formatDbValue(db), formatCueSourceMixerDb(db), formatMasterDb(db)];
  assert.deepEqual(shown(-6.25), ['-6.3', '-6.3', '-6.3 dB']);
  assert.deepEqual(shown(-0.01), ['0.0', '0.0', '0.0 dB']);
  assert.deepEqual(shown(-59.96), ['-60.0', '-60.0', '-∞']);
  assert.deepEqual(shown(-150), ['-∞', '−∞', '-∞']);
});
