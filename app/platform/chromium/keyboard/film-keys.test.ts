import assert from 'node:assert/strict';
import { test } from 'node:test';
import { filmTakesKeys } from './film-keys';

test('a film takes the keyboard only where it would not be seen without it', () => {
  for (const [manager, onProjector, beforeSlides, beforeWorkspace] of [
    ['Openbox', false, true, true],
    ['GNOME Shell', false, false, true],
    ['Xfwm4', true, true, true],
    ['one of tomorrow', true, true, true],
    [undefined, true, true, true],
  ] as const) {
    const now = { manager, isWorkedOn: false, isTypedOn: false };
    assert.equal(filmTakesKeys(now), onProjector, manager);
    assert.equal(filmTakesKeys({ ...now, isTypedOn: true }), beforeSlides, manager);
    assert.equal(filmTakesKeys({ ...now, isWorkedOn: true }), beforeWorkspace, manager);
  }
});
