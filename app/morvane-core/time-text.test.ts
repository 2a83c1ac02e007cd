/*
 * Pins down how times are parsed, written and taken from typed input, mostly at the edges where
 * rounding, signs or unreadable parts decide the result.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  formatDuration,
  formatDurationPrecise,
  normalizeDelayDurationInput,
  parseDurationToSeconds,
} from './time-text';

test('times are read as people write them', () => {
  // An unreadable part counts as 0, but a fourth part voids the whole text. Only a lone number is
  // held at 0 or above.
  const cases: [text: unknown, seconds: number][] = [
    [undefined, 0],
    ['', 0],
    ['soon', 0],
    [' 90 ', 90],
    [2.5, 2.5],
    ['-5', 0],
    ['1:30', 90],
    ['1:75', 135],
    ['1:02:03', 3723],
    ['00:05.5', 5.5],
    ['1:xx', 60],
    ['1:2:3:4', 0],
    ['-1:00', -60],
  ];
  for (const [text, seconds] of cases)
    assert.equal(parseDurationToSeconds(text), seconds, `${text}`);
});

test('times are written with the hours that they need', () => {
  // Rounding comes before the split: 59.9996 becomes 60000 ms and carries into the minute.
  const cases: [seconds: number, short: string, precise: string][] = [
    [90, '01:30', '01:30.000'],
    [3605, '01:00:05', '01:00:05.000'],
    [61.25, '01:01', '01:01.250'],
    [59.9996, '01:00', '01:00.000'],
    [3599.5, '01:00:00', '59:59.500'],
    [-3, '00:00', '00:00.000'],
    [Number.NaN, '00:00', '00:00.000'],
  ];
  for (const [seconds, short, precise] of cases) {
    assert.equal(formatDuration(seconds), short);
    assert.equal(formatDurationPrecise(seconds), precise);
  }
});

test('what the operator types is stored, unless it is no time', () => {
  assert.equal(normalizeDelayDurationInput('soon', 4), '00:04');
  assert.equal(normalizeDelayDurationInput('', 4), '00:00');
  // A blank isn't empty and has no digit, so the fallback applies.
  assert.equal(normalizeDelayDurationInput(' ', 4), '00:04');
  assert.equal(normalizeDelayDurationInput('5400', 0), '01:30:00');
  // The parser would give -60, but typed parts may not hold a minus.
  assert.equal(normalizeDelayDurationInput('-1:00', 4), '00:04');
  assert.equal(normalizeDelayDurationInput('١٢:٣٠', 4), '12:30');
  assert.equal(normalizeDelayDurationInput('１：０５．４', 4), '01:05');
});
