/*
 * Covers what the registries answer when an id is unknown, when the code behind it throws, and
 * when it returns nothing.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createActionRegistry, createConditionRegistry } from './registries';

test('actions and conditions answer whatever becomes of them', () => {
  const actions = createActionRegistry();
  const fail = () => {
    throw new Error('no');
  };
  actions.register('fail', { run: fail });
  actions.register('quiet', { run() {} });
  assert.deepEqual(
    ['gone', 'fail', 'quiet'].map((id) => actions.run(id)),
    [{ ok: false, reason: 'missing-action' }, { ok: false, error: 'no' }, { ok: true }],
  );
  const conditions = createConditionRegistry();
  conditions.register('fail', { evaluate: fail });
  // An unknown condition holds nothing back and gives true, while one that throws counts as not
  // met.
  assert.deepEqual(
    ['gone', 'fail', 'always'].map((id) => conditions.evaluate(id)),
    [true, false, true],
  );
});
