import { win32 } from 'node:path';

const places = {
  reg: 'System32\\reg.exe',
};

/**
 * A program of Windows, by its whole path. A name alone Windows looks up in the current folder
 * first, which may be that of a show that a stranger has handed over.
 */
export function windowsProgram(name: keyof typeof places, environment = process.env): string {
  return win32.join(environment.SystemRoot || 'C:\\Windows', places[name]);
}
