/** Runs a fixed script. What changes goes to its standard input, `$input`, never into its text. */
export function powershell(script: string): { program: string; args: string[] } {
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  return {
    program: 'powershell.exe',
    args: ['-NoProfile', '-NonInteractive', '-EncodedCommand', encoded],
  };
}
