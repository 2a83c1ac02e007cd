import assert from 'node:assert/strict';
import { test } from 'node:test';
import { getColumns } from './columns';
import { paintColumns, paintLine } from './outline';

const analysis = (duration: number, ...levels: number[][]) => ({
  duration,
  sampleRate: 48_000,
  channels: 2,
  maxPeak: 1,
  levels: levels.map((level) => Float32Array.from(level)),
});

test('peaks stand at their time, however long the file says that it is', () => {
  const sound = analysis(8, [1, 0], [0.5, 1, 0, 0, 0.25, 0, 0, 0.75]);
  const columnsOf = (...view: [from: number, to: number, count: number]) => [
    ...getColumns(sound, ...view),
  ];
  assert.deepEqual(columnsOf(0, 8, 2), [1, 0]);
  assert.deepEqual(columnsOf(0, 8, 4), [1, 0, 0.25, 0.75]);
  assert.deepEqual(columnsOf(0, 2, 4), [0.5, 0.5, 1, 1]);
  assert.deepEqual(columnsOf(6, 10, 4), [0, 0.75, 0, 0]);
  assert.deepEqual(columnsOf(0, 0, 2), [0, 0]);
});

test('a waveform lies around the middle, and silence is nothing', () => {
  const picture = { pixels: new Uint32Array(3 * 10), width: 3, height: 10 };
  paintColumns(picture, Float32Array.of(0, 0.001, 1), 7);
  const column = (x: number) => Array.from({ length: 10 }, (_, y) => picture.pixels[3 * y + x]);
  assert.deepEqual(column(0), Array(10).fill(0));
  assert.deepEqual(column(2), [0, 7, 7, 7, 7, 7, 7, 7, 7, 0]);
  paintLine(picture, Float32Array.of(0, 1, 1), 9, 2);
  assert.deepEqual(
    [column(0).slice(0, 3), column(1), column(2).slice(-2)],
    [[9, 9, 0], Array(10).fill(9), [9, 9]],
  );
});
