// Refuses styles that reach farther than their area. Such a rule shows nowhere but on the screen.
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';

/** Their styles are for every page. */
const SHARED = ['page', 'assets'];

/**
 * @typedef {object} Rule
 * @property {string} selector one of those that the rule lists
 * @property {boolean} isTop it stands in no other rule
 */

/** Answers one line for each style against the rules. */
export async function checkStyles() {
  const app = path.join(path.dirname(import.meta.dirname), 'app');
  const names = (await readdir(app, { recursive: true })).filter((name) => name.endsWith('.css'));
  const sheets = await Promise.all(
    names.map(async (name) => {
      const file = name.replaceAll(path.sep, '/');
      return { file, rules: rulesOf(await readFile(path.join(app, name), 'utf8')) };
    }),
  );
  const pages = new Set(sheets.map(({ file }) => file.split('/')[0] ?? ''));
  const problems = [...pages].flatMap((page) => {
    const seen = [page, ...SHARED].map((folder) => `${folder}/`);
    return sharedNames(sheets.filter(({ file }) => seen.some((folder) => file.startsWith(folder))));
  });
  return [...new Set([...sheets.flatMap(outsideOfRoot), ...problems])];
}

/**
 * An area's sheet, which lies below the folder of its page, begins with the area's root. All that
 * follows has to name it or stand in it.
 * @param {{ file: string, rules: Rule[] }} sheet
 */
function outsideOfRoot({ file, rules }) {
  if (file.split('/').length < 3) return [];
  const root = rules[0]?.selector.match(/^[.#][\w-]+/)?.[0];
  if (!root) return [`app/${file}: begin with the root of the area, by its class or id`];
  const namesRoot = new RegExp(`${root.replace('.', '\\.')}(?![\\w-])`);
  return rules
    .filter(({ selector, isTop }) => isTop && !namesRoot.test(selector))
    .map(({ selector }) => `app/${file}: put ${selector} into :where(${root}) { … }`);
}

/**
 * The classes that several sheets of one page style by themselves.
 * @param {{ file: string, rules: Rule[] }[]} sheets
 */
function sharedNames(sheets) {
  /** @type {Map<string, Set<string>>} */
  const places = new Map();
  for (const { file, rules } of sheets) {
    for (const { selector } of rules) {
      const name = selector.match(/^\.[\w-]+(?=(::?[\w-]+|\[[^\]]*\])*$)/)?.[0];
      if (name) places.set(name, (places.get(name) ?? new Set()).add(`app/${file}`));
    }
  }
  return [...places]
    .filter(([, files]) => files.size > 1)
    .map(([name, files]) => `${[...files].join(' and ')} both define ${name}: rename one`);
}

/**
 * @param {string} css
 * @returns {Rule[]}
 */
function rulesOf(css) {
  const plain = css.replace(/\/\*[\s\S]*?\*\/|"[^"]*"/g, '');
  /** @type {Rule[]} */
  const rules = [];
  /** What is open, the innermost last. @type {string[]} */
  const open = [];
  for (const [, text = '', sign] of plain.matchAll(/([^{};]*)([{};])/g)) {
    if (sign === '}') open.pop();
    if (sign !== '{') continue;
    const isTop = open.every((outer) => outer.startsWith('@'));
    const prelude = text.trim().replace(/\s+/g, ' ');
    open.push(prelude);
    if (prelude.startsWith('@')) continue;
    // Not at the commas inside of `:is(…)`.
    const selectors = prelude.split(/,(?![^(]*\))/);
    rules.push(...selectors.map((selector) => ({ selector: selector.trim(), isTop })));
  }
  return rules;
}
