import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cuesOf } from '../../test/support/cue-outline';

test('the type check refuses to write a cue past the show', () => {
  const [cue] = cuesOf('a', { a: { startRules: { oscAddress: '/a' }, selectedVideoZoneIds: [] } });
  // Narrows the optional fields, so that being read-only is the error left below.
  assert.ok(cue?.startRules && cue.selectedVideoZoneIds);
  // @ts-expect-error
  cue.name = 'changed';
  // @ts-expect-error
  cue.startRules.oscAddress = '/changed';
  // @ts-expect-error
  cue.selectedVideoZoneIds.push('changed');
});
