/*
 * Checks the arithmetic of zooming and of the time texts with plain numbers: wheel turns,
 * viewports and seconds go in, and what comes back is compared, with no page and no clock
 * involved.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  clampViewport,
  ease,
  formatPointTime,
  formatRulerTime,
  getRulerTexts,
  normalizeWheelDelta,
  percentAtX,
  type Viewport,
  WHOLE,
  zoomByWheel,
} from './viewport';

const WIDTH = 900;

test('the wheel zooms between 1 and 12, around what is under the pointer', () => {
  let now: Viewport = WHOLE;
  const turn = (delta: number, x: number) => {
    now = zoomByWheel(now, now, WIDTH, x, delta)?.to ?? now;
  };
  const before = percentAtX(now, WIDTH, 300);
  turn(-100, 300);
  assert.ok(Math.abs(now.zoom - 1.18) < 1e-9);
  assert.ok(Math.abs(percentAtX(now, WIDTH, 300) - before) < 1e-9);
  // Starting from 1.18, the 15th of these turns reaches 12; for the others `zoomByWheel` returns
  // null, and `now` stays as it is.
  for (let i = 0; i < 20; i += 1) turn(-100, 900);
  assert.equal(now.zoom, 12);
  for (let i = 0; i < 30; i += 1) turn(100, 450);
  assert.deepEqual(now, WHOLE);
  // Three lines, as a mouse tells them.
  assert.equal(normalizeWheelDelta({ deltaY: -3, deltaMode: 1 }, 100), -48);
  // A turn of 48 px counts as a step and is raised to 72, hence the exponent 0.72.
  turn(-48, 0);
  assert.ok(Math.abs(now.zoom - 1.18 ** 0.72) < 1e-9);
});

test('a zoom arrives where it leads, and leaves no gap on its way', () => {
  const zoom = zoomByWheel(WHOLE, WHOLE, WIDTH, WIDTH, -360);
  assert.ok(zoom);
  let now: Viewport = WHOLE;
  for (let frame = 0; frame < 100 && now !== zoom.to; frame += 1) {
    now = ease(now, zoom, WIDTH, 16);
    assert.deepEqual(clampViewport(now, WIDTH).offsetPx, now.offsetPx);
  }
  // This has to be the same object, not just equal numbers: the animation of the view stops by
  // this very comparison.
  assert.equal(now, zoom.to);
});

test('times read as they are', () => {
  const texts = ['00:00', '00:37', '01:15', '01:52', '02:30', '03:07', '03:45'];
  assert.deepEqual(getRulerTexts(WHOLE, WIDTH, 225), texts);
  assert.equal(formatRulerTime(3725.9), '01:02:05');
  // A half of 3900 s that is worked out by percents.
  assert.equal(formatRulerTime(3900 * 0.49999999999999994), '32:30');
  assert.equal(formatPointTime(4500.5), '75:00.500');
  assert.equal(formatPointTime(0.0019), '00:00.001');
});
