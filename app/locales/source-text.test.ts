/*
 * Runs `translated` over one table of texts.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Language } from './languages';
import { translated } from './source-text';

test('texts are shown in the language, and unknown ones as they are', () => {
  // White space is collapsed only for the lookup: 'New\n    Project' is found as 'New Project',
  // while an unknown text keeps its own. Upper and lower case count, so 'settings' isn't found.
  const cases: [text: string, language: Language, shown: string][] = [
    ['Settings', 'ar', 'الإعدادات'],
    ['  Settings\n', 'fil', '  Mga Setting\n'],
    ['New\n    Project', 'fil', 'Bagong Proyekto'],
    ['New\n    Project', 'en', 'New\n    Project'],
    // Copied from a text that was translated already.
    ['الإعدادات', 'fil', 'Mga Setting'],
    ['Mga Setting', 'en', 'Settings'],
    ['Thunder,\n  then  rain', 'ar', 'Thunder,\n  then  rain'],
    ['settings', 'ar', 'settings'],
    ['constructor', 'ar', 'constructor'],
    [' \n', 'ar', ' \n'],
  ];
  for (const [text, language, shown] of cases) assert.equal(translated(text, language), shown);
});
