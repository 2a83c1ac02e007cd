// Refuses imports against the house rules of ARCHITECTURE.md, which the linter can't express.
// Import cycles are refused by the linter itself.
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';

/**
 * Which folders of app/ may import which others; `type` is for their types alone.
 * @type {Record<string, string[]>}
 */
const mayImport = {
  platform: [],
  bridge: [],
  'morvane-core': ['type bridge'],
  'morvane-native': ['morvane-core', 'bridge'],
  main: ['platform', 'bridge', 'morvane-core', 'morvane-native'],
  workspace: ['bridge', 'morvane-core', 'page', 'locales'],
  settings: ['bridge', 'morvane-core', 'page', 'locales'],
  'start-window': ['bridge', 'morvane-core', 'page', 'locales'],
  'video-output': ['bridge', 'morvane-core', 'page', 'locales'],
  'sound-output': ['morvane-core'],
  page: ['morvane-core', 'type bridge'],
  locales: [],
};

/** Open to every folder. */
const forAll = /^app\/morvane-core\/(scope|clock|signal)$/;

const importLine =
  /^\s*(?:import|export)\b(\s+type\b)?[^'";]*?\bfrom\s+'([^']+)'|^\s*import\s+'([^']+)'|\bimport\(\s*'([^']+)'/gm;

/**
 * @param {string} file the importing one
 * @param {string} target what it imports, without extension
 * @param {boolean} typeOnly
 * @param {Set<string>} entered folders that have an `index.ts`
 * @returns {string | undefined} what is wrong with it
 */
function objection(file, target, typeOnly, entered) {
  // Benchmarks measure parts by themselves.
  if (file.startsWith('test/bench/')) return undefined;
  const closed = foldersOf(target).find(
    (folder) => entered.has(folder) && !file.startsWith(`${folder}/`) && target !== folder,
  );
  if (closed && target !== `${closed}/index`) return `enter ${closed} through its index.ts`;

  const [, from = '', area = ''] = file.match(/^app\/([^/]+)\/(?:([^/]+)\/)?/) ?? [];
  if (from === '' || forAll.test(target)) return undefined;
  if (target.startsWith('test/') && file.endsWith('.test.ts')) return undefined;

  const [top, to = '', otherArea = ''] = target.split('/');
  if (top !== 'app') return `the application may not use ${top}`;
  if (from !== to) {
    const allowed = mayImport[from] ?? [];
    if (allowed.includes(to) || (typeOnly && allowed.includes(`type ${to}`))) return undefined;
    return `${from} may not import ${to}`;
  }
  const crosses = from === 'workspace' && area !== '' && area !== otherArea;
  if (
    crosses &&
    !typeOnly &&
    otherArea !== 'show-model' &&
    entered.has(`app/workspace/${otherArea}`)
  ) {
    return `${area} reaches ${otherArea} through Services, not by import`;
  }
  return undefined;
}

/** @param {string} file */
function foldersOf(file) {
  const names = file.split('/');
  return names.map((_, i) => names.slice(0, i + 1).join('/'));
}

/** Answers one line for each import against the rules. */
export async function checkImports() {
  const root = path.dirname(import.meta.dirname);
  const found = await Promise.all(
    ['app', 'test'].map((folder) => readdir(path.join(root, folder), { recursive: true })),
  );
  const files = found.flatMap((names, i) =>
    names
      .filter((name) => name.endsWith('.ts'))
      .map((name) => `${i === 0 ? 'app' : 'test'}/${name.replaceAll(path.sep, '/')}`),
  );
  const entered = new Set(
    files.filter((file) => file.endsWith('/index.ts')).map((file) => path.posix.dirname(file)),
  );

  const problems = files.map(async (file) => {
    const text = await readFile(path.join(root, file), 'utf8');
    return [...text.matchAll(importLine)].flatMap((match) => {
      const imported = match[2] ?? match[3] ?? match[4] ?? '';
      if (!imported.startsWith('.')) return [];
      const target = path.posix.join(path.posix.dirname(file), imported).replace(/\.[jt]s$/, '');
      const problem = objection(file, target, match[1] !== undefined, entered);
      const line = text.slice(0, match.index + match[0].length).split('\n').length;
      return problem ? [`${file}:${line}: ${problem}`] : [];
    });
  });
  return (await Promise.all(problems)).flat();
}
