// Tells the compiler which elements the pages have: the type `IdInHtml` in build/element-ids.d.ts.
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { replace } from './build.mjs';

const root = path.dirname(import.meta.dirname);

export async function writeElementIds() {
  const app = path.join(root, 'app');
  const names = (await readdir(app, { recursive: true })).filter((name) => name.endsWith('.html'));
  const pages = await Promise.all(names.map((name) => readFile(path.join(app, name), 'utf8')));
  const ids = pages.flatMap((html) => [...html.matchAll(/\sid="([^"]+)"/g)].map(([, id]) => id));
  const lines = [
    '/** All ids in the HTML of pages. Written by scripts/element-ids.mjs. */',
    'type IdInHtml =',
    ...[...new Set(ids)].sort().map((id) => `  | '${id}'`),
  ];
  await replace(path.join(root, 'build/element-ids.d.ts'), `${lines.join('\n')};\n`);
}
