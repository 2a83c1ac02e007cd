/*
 * Runs `sanitizePortableName` over a table of names and compares each result exactly.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sanitizePortableName } from './package-plan';

test('a show gets a name that Windows takes, too', () => {
  // Device names get their `_` before the dot, and `Console` shows that merely starting like one
  // changes nothing.
  const cases: [name: string, clean: string][] = [
    ['Gala: Act/1', 'Gala Act 1'],
    ['To be continued...', 'To be continued'],
    [' . ', 'Tavolen Project'],
    ['Aux', 'Aux_'],
    ['com1.2', 'com1_.2'],
    ['LPT³ .wav', 'LPT³_ .wav'],
    ['Console', 'Console'],
  ];
  for (const [name, clean] of cases) assert.equal(sanitizePortableName(name), clean);
});
