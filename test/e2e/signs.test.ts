/*
 * Looks for characters that the application's own fonts can't draw. It gathers the characters
 * beyond ASCII from the sources under app, shows them on a page and asks the browser over the
 * DevTools protocol which fonts drew each one. A font that is not loaded by the page itself makes
 * the test fail.
 */
import assert from 'node:assert/strict';
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { test } from 'node:test';
import { startTavolen } from '../support/app';

test('every sign and letter of the application is in the fonts that come with it', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const page = await app.page('start');
  const signs = await signsOfSources();
  // A search that went wrong and found nothing would otherwise pass, as no sign would be foreign.
  assert.ok(signs.includes('▶') && signs.includes('🎬') && signs.includes('ع'));

  await page.evaluate((signs) => {
    const place = document.createElement('p');
    place.id = 'signs';
    // Each sign gets an element of its own, in order, so that the node at position i below belongs
    // to signs[i].
    place.append(
      ...signs.map((sign) => Object.assign(document.createElement('i'), { textContent: sign })),
    );
    document.body.replaceChildren(place);
  }, signs);
  // A font may load only once text needs it. Asked too early, the browser could name the one that
  // stands in meanwhile.
  await page.evaluate(() => document.fonts.ready);

  const session = await page.context().newCDPSession(page);
  await session.send('DOM.enable');
  await session.send('CSS.enable');
  const { root } = await session.send('DOM.getDocument');
  const { nodeIds } = await session.send('DOM.querySelectorAll', {
    nodeId: root.nodeId,
    selector: '#signs i',
  });
  const foreign: string[] = [];
  for (const [i, nodeId] of nodeIds.entries()) {
    const { fonts } = await session.send('CSS.getPlatformFontsForNode', { nodeId });
    for (const { isCustomFont, familyName } of fonts) {
      if (!isCustomFont) foreign.push(`${signs[i]} is drawn in ${familyName}`);
    }
  }
  assert.deepEqual(foreign, []);
});

/** What pages and their translations hold beyond ASCII. */
async function signsOfSources(): Promise<string[]> {
  const names = await readdir('app', { recursive: true });
  const sources = names.filter((name) => /(?<!\.test)\.(ts|html|css|json)$/.test(name));
  const texts = await Promise.all(sources.map((name) => readFile(path.join('app', name), 'utf8')));
  // The u flag keeps a sign such as 🎬 in one piece, and the set drops repeated ones.
  return [...new Set(texts.join('').match(/[^\p{ASCII}\p{Mark}\p{Format}\s]/gu))];
}
