/*
 * Checks the small reader of the settings that the shell uses, with one store and a file that is
 * rewritten for each case. Every load has to read the file afresh and fill each missing or
 * unusable value by itself.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { createSettingsStore } from './settings';

test('what is missing in the settings, or unreadable, has its default', async (t) => {
  const userData = mkdtempSync(join(tmpdir(), 'settings-'));
  t.after(() => rmSync(userData, { recursive: true }));
  const settings = createSettingsStore(userData);

  const defaults = {
    advanced: { logging: { enableLogging: false } },
    systemProtection: { preventSystemSleep: true },
    performance: { graphics: { gpuAcceleration: true, hardwareDecoding: true } },
  };
  assert.deepEqual(await settings.load(), defaults);
  // Reading must not create the file, even when there is none.
  assert.deepEqual(readdirSync(userData), []);

  const graphics = { gpuAcceleration: false };
  // The string "true" is not `true`, so logging stays off. In the last case `gpuAcceleration` is
  // kept as `false`, while `hardwareDecoding` beside it falls back to `true`.
  const cases: [text: string, loaded: object][] = [
    ['{"advanced":', defaults],
    ['null', defaults],
    ['{"advanced":{"logging":{"enableLogging":"true"}},"performance":null}', defaults],
    [
      `\uFEFF${JSON.stringify({ performance: { graphics } })}`,
      { ...defaults, performance: { graphics: { ...graphics, hardwareDecoding: true } } },
    ],
  ];
  for (const [text, loaded] of cases) {
    writeFileSync(join(userData, 'settings.json'), text);
    assert.deepEqual(await settings.load(), loaded, text);
  }
});
