// Sets up what is missing, builds, and becomes the application.
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from './build.mjs';
import { installPackages } from './packages.mjs';
import { findPrograms } from './programs.mjs';

await installPackages();
const [built] = await Promise.all([build(), findPrograms()]);
if (!built) process.exit(1);

const main = path.resolve(import.meta.dirname, '../build/app/main/main.js');
process.argv[1] = main;
// npm changes the folder; a show's path counts from where it was typed.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD);
await import(pathToFileURL(main).href);
