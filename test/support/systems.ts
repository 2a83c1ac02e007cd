/**
 * What tests need of the system, as their options: elsewhere they are skipped, and the report says
 * why.
 *
 *     test('a cue is heard', soundServer, async () => { … });
 */
const only = (systems: NodeJS.Platform[], skip: string) =>
  systems.includes(process.platform) ? {} : { skip };

const UNIX: NodeJS.Platform[] = ['linux', 'darwin'];

export const soundServer = only(['linux'], 'PulseAudio, which records what is heard, is on Linux');
export const windowSystem = only(
  ['linux'],
  'only on Linux a window system starts without a screen',
);
export const processFolder = only(['linux'], 'other processes are found in /proc, which Linux has');
export const oscPrograms = only(['linux'], 'the programs that speak OSC are installed on Linux');
export const loopbackNetwork = only(['linux'], 'only on Linux the machine is a network by itself');
export const wakefulPrograms = only(
  ['linux'],
  'others keep the display awake by one program or none',
);
export const shellScripts = only(UNIX, 'it starts shell scripts, which Windows has not');
export const unzipProgram = only(UNIX, 'unzip, which looks through the archive, is not on Windows');
export const symbolicLinks = only(UNIX, 'on Windows few may make symbolic links');
export const terminals = only(['linux'], 'the program that opens a terminal is another one there');
