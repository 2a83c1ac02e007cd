// Refuses a column of the cue table whose head has no cell, or the other way round: all columns
// behind it would stand below the wrong heads.
import { readFile } from 'node:fs/promises';
import path from 'node:path';

const FILE = 'app/workspace/cue-list/table/columns.ts';

/** Answers one line for each column that is incomplete. */
export async function checkColumns() {
  const text = await readFile(path.join(path.dirname(import.meta.dirname), FILE), 'utf8');
  const [heads, cells] = [columnsOf(text, 'heads'), columnsOf(text, 'cells')];
  const problems = [
    ...heads.filter((name) => !cells.includes(name)).map((name) => `give .${name} a cell, too`),
    ...cells.filter((name) => !heads.includes(name)).map((name) => `give .${name} a head, too`),
  ];
  if (problems.length === 0 && heads.join() !== cells.join()) {
    problems.push(`put the cells into the order of their heads: ${heads.join(', ')}`);
  }
  return problems.map((problem) => `${FILE}: ${problem}`);
}

/**
 * The classes of the outermost elements in a template.
 * @param {string} text
 * @param {string} template
 */
function columnsOf(text, template) {
  const html = text.match(new RegExp(`^export const ${template} = .*?html\`(.*?)\`;$`, 'ms'))?.[1];
  if (!html) throw new Error(`${FILE} has no template "${template}".`);
  /** @type {string[]} */
  const columns = [];
  let depth = 0;
  for (const [, end, name = ''] of html.matchAll(/<(\/?)[a-z]+(?:\s+class="([\w-]+))?/g)) {
    if (end) depth -= 1;
    else if (depth++ === 0) columns.push(name);
  }
  return columns;
}
