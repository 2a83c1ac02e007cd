// Checks format, lint, types, imports and styles, and builds the application. Takes seconds.
import { spawn } from 'node:child_process';
import path from 'node:path';
import { build } from './build.mjs';
import { checkColumns } from './check-columns.mjs';
import { checkImports } from './check-imports.mjs';
import { checkStyles } from './check-styles.mjs';
import { writeElementIds } from './element-ids.mjs';
import { installPackages } from './packages.mjs';

const root = path.dirname(import.meta.dirname);
const biome = 'node_modules/@biomejs/biome/bin/biome';

/**
 * Runs a package's program in Node.
 * @param {string[]} args
 * @param {'inherit' | 'pipe'} stdio whether its output is shown or handed back
 * @returns {Promise<{ ok: boolean, output: string }>}
 */
export function runNode(args, stdio) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, { cwd: root, stdio });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding('utf8').on('data', (text) => {
        output += text;
      });
    }
    child.on('close', (code) => resolve({ ok: code === 0, output }));
  });
}

/** Answers whether all is well; what isn't is printed. */
export async function check() {
  await writeElementIds();
  const [built, imports, styles, columns, ...programs] = await Promise.all([
    build(),
    checkImports(),
    checkStyles(),
    checkColumns(),
    runNode([biome, 'check', '--error-on-warnings', '--diagnostic-level=warn'], 'pipe'),
    runNode(['node_modules/typescript/bin/tsc', '--noEmit'], 'pipe'),
  ]);
  for (const { ok, output } of programs) if (!ok) console.log(output.trim());
  const problems = [...imports, ...styles, ...columns];
  for (const problem of problems) console.log(problem);
  return built && problems.length === 0 && programs.every(({ ok }) => ok);
}

if (process.argv[1] === import.meta.filename) {
  await installPackages();
  process.exitCode = (await check()) ? 0 : 1;
}
