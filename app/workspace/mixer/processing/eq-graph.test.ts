/*
 * Checks the EQ graph's curve, its pixel geometry and the conversion of spectra into 48 bands
 * against numbers worked out by hand. The graph tests start from a newly created EQ and change it
 * in place, so within a test the order of the steps matters. The spectrum test feeds three kinds
 * of input and expects 1000 Hz to land in the same band each time.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createEq } from '../../../morvane-core/sound/processor-effects';
import { gainToY, nodesOf, pickNode, responseDb, xToFrequency, yToGain } from './eq-graph';
import { bandsOfAnalyser, bandsOfTelemetry, smoothBands } from './spectrum';

const size = { width: 600, height: 200 };

test('the curve of an EQ has the gain of its bands, its shelf and its filter', () => {
  const eq = createEq('eq').params;
  const [, , bell, shelf] = eq.bands;
  assert.ok(bell && shelf);
  // Changes pile up on one EQ, so order counts. At 2000 Hz the bell is one octave off, which gives
  // exp(-0.5) only for a q of 1. A shelf has half its gain at its own frequency, 6 / (1 + 1) = 3,
  // and the filter there loses 10 * log10(2) = 3.01 dB.
  const cases: [change: () => void, frequency: number, db: number][] = [
    [() => Object.assign(bell, { frequency: 1000, gainDb: 6 }), 1000, 6],
    [() => {}, 2000, 6 * Math.exp(-0.5)],
    [() => Object.assign(bell, { enabled: false }), 1000, 0],
    [() => Object.assign(shelf, { gainDb: 6 }), 6300, 3],
    [() => Object.assign(eq.hpf, { enabled: true }), 80, -3.01],
  ];
  for (const [change, frequency, db] of cases) {
    change();
    const found = responseDb(eq, frequency);
    assert.ok(Math.abs(found - db) < 0.01, `${found} dB at ${frequency} Hz, not ${db}`);
  }
});

test('a node is picked where it is drawn, and dragged no further than the graph goes', () => {
  const eq = createEq('eq').params;
  const third = nodesOf(eq, size).get(2);
  assert.ok(third);
  assert.equal(pickNode(eq, size, { x: third.x + 10, y: third.y }, 24), 2);
  assert.equal(pickNode(eq, size, { x: third.x, y: 10 }, 24), null);
  eq.hpf = { enabled: true, frequency: 100 };
  // Both nodes lie on the same point here; the filter wins because it enters the map first and a
  // later node must be strictly nearer.
  assert.equal(pickNode(eq, size, nodesOf(eq, size).get(0) ?? third, 24), 'hpf');
  assert.ok(Math.abs(xToFrequency(9999, size) - 20_000) < 1e-6);
  assert.ok(Math.abs(yToGain(gainToY(-7, size), size) + 7) < 1e-9);
  // Unclamped this would be (100 + 50) / 84 * 18, about 32 dB.
  assert.equal(yToGain(-50, size), 18);
});

test('spectra of every origin become the same bands', () => {
  const analyser = new Float32Array(2048).fill(Number.NEGATIVE_INFINITY);
  // A bin is 11.72 Hz wide, so this is bin 85 at about 996 Hz: floor(0.566 * 48) = 27. The
  // infinite levels around it are skipped.
  analyser[Math.round(1000 / (24_000 / 2048))] = -20;
  const loudest = (bands: readonly number[]) => {
    const most = Math.max(...bands);
    return [bands.indexOf(most), Math.round(most)];
  };
  assert.deepEqual(loudest(bandsOfAnalyser(analyser, 48_000)), [27, -20]);
  assert.deepEqual(
    loudest(bandsOfTelemetry({ bins: [0, 1], binFrequencies: [50, 1000] })),
    [27, -12],
  );
  // Values below zero mark the bins as dBFS already, so they are taken one to one; the 0 to 1
  // levels above were scaled instead, 1 * 78 - 90 = -12.
  const bins = Array.from({ length: 48 }, (_, at) => (at === 27 ? -20 : -90));
  assert.deepEqual(loudest(bandsOfTelemetry({ bins })), [27, -20]);
  assert.deepEqual(smoothBands([-90, -10], [0, -90]), [-90 + 90 * 0.68, -10 - 80 * 0.16]);
});
