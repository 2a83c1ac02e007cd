import { windowsProgram } from './windows-programs';

/** Runs a fixed script. What changes goes to its standard input, `$input`, never into its text. */
export function powershell(script: string): { program: string; args: string[] } {
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  return {
    program: windowsProgram('powershell'),
    args: ['-NoProfile', '-NonInteractive', '-EncodedCommand', encoded],
  };
}
