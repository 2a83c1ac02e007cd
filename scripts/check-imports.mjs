// Refuses imports against the house rules of ARCHITECTURE.md, which the linter can't express.
// Import cycles are refused by the linter itself.
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';

/**
 * Which folders of app/ may import which others; `type` is for their types alone.
 * @type {Record<string, string[]>}
 */
const mayImport = {
  win32: [],
  platform: ['win32'],
  bridge: [],
  'morvane-core': ['type bridge', 'locales'],
  'morvane-native': ['win32', 'morvane-core', 'bridge'],
  main: ['win32', 'platform', 'bridge', 'morvane-core', 'morvane-native'],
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
  if (closed && target !== `${closed}/index` && !mayBuild(file, target)) {
    return `enter ${closed} through its index.ts`;
  }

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

/**
 * What builds an area of the workspace is for the one file that builds them all, and for tests.
 * @param {string} file
 * @param {string} target
 */
function mayBuild(file, target) {
  const isBuilder = file === 'app/workspace/create-services.ts';
  return target.endsWith('/create') && (isBuilder || /^test\/|\.test\.ts$/.test(file));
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
  const all = found.flatMap((names, i) =>
    names.map((name) => `${i === 0 ? 'app' : 'test'}/${name.replaceAll(path.sep, '/')}`),
  );
  const files = all.filter((file) => file.endsWith('.ts'));
  const entered = new Set(
    files.filter((file) => file.endsWith('/index.ts')).map((file) => path.posix.dirname(file)),
  );

  /** @type {Map<string, string[]>} */
  const imports = new Map();
  /** @type {Set<string>} */
  const targets = new Set();
  const problems = files.map(async (file) => {
    const found = importsOf(file, await readFile(path.join(root, file), 'utf8'));
    for (const { target } of found) targets.add(target);
    const candidates = found.flatMap(({ target }) => [`${target}.ts`, `${target}/index.ts`]);
    const imported = candidates.filter((candidate) => files.includes(candidate));
    imports.set(file, imported);
    return found.flatMap(({ target, typeOnly, line }) => {
      const problem = objection(file, target, typeOnly, entered);
      return problem ? [`${file}:${line}: ${problem}`] : [];
    });
  });
  const refused = (await Promise.all(problems)).flat();
  const circles = circlesBetweenAreas(imports).map(
    (circle) => `These files of several areas import each other: ${circle.join(', ')}`,
  );
  // Such as the texts of a language that nobody can choose.
  const unread = all
    .filter((file) => file.endsWith('.json') && !targets.has(file))
    .map((file) => `${file}: nobody imports it`);
  return [...refused, ...circles, ...unread];
}

/**
 * What a file imports of ours, each without extension.
 * @param {string} file
 * @param {string} text
 */
function importsOf(file, text) {
  return [...text.matchAll(importLine)].flatMap((match) => {
    const imported = match[2] ?? match[3] ?? match[4] ?? '';
    if (!imported.startsWith('.')) return [];
    const target = path.posix.join(path.posix.dirname(file), imported).replace(/\.[jt]s$/, '');
    const line = text.slice(0, match.index + match[0].length).split('\n').length;
    return [{ target, typeOnly: match[1] !== undefined, line }];
  });
}

/**
 * Files of the workspace that import each other in a circle, types included, and don't all lie in
 * one area: then nobody could read what an area promises without the insides of another.
 * @param {Map<string, string[]>} imports
 */
function circlesBetweenAreas(imports) {
  const isWorkspace = (/** @type {string} */ file) =>
    file.startsWith('app/workspace/') && !file.endsWith('.test.ts');
  const areaOf = (/** @type {string} */ file) => file.split('/').slice(0, 3).join('/');
  /** @param {string} start */
  const reachedFrom = (start) => {
    const reached = new Set([start]);
    for (const file of reached) {
      for (const next of imports.get(file) ?? []) if (isWorkspace(next)) reached.add(next);
    }
    return reached;
  };
  const files = [...imports.keys()].filter(isWorkspace);
  const reached = new Map(files.map((file) => [file, reachedFrom(file)]));
  /** @type {Set<string>} */
  const seen = new Set();
  return files.flatMap((file) => {
    if (seen.has(file)) return [];
    const circle = files.filter(
      (other) => reached.get(file)?.has(other) && reached.get(other)?.has(file),
    );
    for (const one of circle) seen.add(one);
    return new Set(circle.map(areaOf)).size > 1 ? [circle] : [];
  });
}
