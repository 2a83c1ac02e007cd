import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  automationClockFrom24Hour,
  automationClockTo24Hour,
  type ClockPeriod,
  getShownClockPeriod,
  moveClockIntoPeriod,
  normalizeAutomationClockPeriod,
} from './clock-time';

test('a typed time is completed and read in its period', () => {
  const cases: [typed: string, period: ClockPeriod, stored: string | undefined][] = [
    ['9', '24h', '09:00:00'],
    [' 9:5 ', '24h', '09:05:00'],
    ['9:5:7', '24h', '09:05:07'],
    ['23:59:59', '24h', '23:59:59'],
    ['24:00:00', '24h', undefined],
    ['12:60', '24h', undefined],
    ['123', '24h', undefined],
    ['1:2:3:4', '24h', undefined],
    ['', '24h', undefined],
    ['12:15', 'am', '00:15:00'],
    ['00:15', 'am', undefined],
    ['12:15', 'pm', '12:15:00'],
    ['1:15', 'pm', '13:15:00'],
    ['13:15', 'pm', undefined],
  ];
  for (const [typed, period, stored] of cases) {
    assert.equal(automationClockTo24Hour(typed, period), stored, `${typed} ${period}`);
  }
});

test('a stored time is shown in its period and moves with it', () => {
  assert.equal(automationClockFrom24Hour('13:30:00', 'pm'), '01:30:00');
  assert.equal(automationClockFrom24Hour('00:05:00', 'am'), '12:05:00');
  assert.equal(automationClockFrom24Hour('noon', 'am'), '');

  const moves: [time: string, period: ClockPeriod, moved: string | undefined][] = [
    ['09:00:00', 'pm', '21:00:00'],
    ['21:00:00', 'am', '09:00:00'],
    ['00:10:00', 'pm', '12:10:00'],
    ['21:00:00', '24h', '21:00:00'],
    ['later', 'pm', undefined],
  ];
  for (const [time, period, moved] of moves) {
    assert.equal(moveClockIntoPeriod(time, period), moved, `${time} ${period}`);
  }

  assert.equal(normalizeAutomationClockPeriod(' PM '), 'pm');
  assert.equal(normalizeAutomationClockPeriod('noon'), '24h');
  assert.equal(getShownClockPeriod('09:00:00', 'pm'), 'am');
  assert.equal(getShownClockPeriod('09:00:00', '24h'), '24h');
});
