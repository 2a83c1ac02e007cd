import { type ChildProcess, spawn } from 'node:child_process';

/** Something that keeps the display, and with it the machine, awake. */
export interface Wakefulness {
  /** The process that asks for it. */
  readonly id: number;
  readonly active: boolean;
  end(): void;
}

/** Null when the machine has no program for it. */
export function keepDisplayAwake(): Wakefulness | null {
  if (process.platform === 'win32') return keepWindowsAwake();
  const programs = wakefulPrograms(process.platform, process.env.XDG_CURRENT_DESKTOP);
  let wanted = true;
  let running = startNext();

  /** One that is there may still be refused what it asks for, and ends: then the next one has its turn. */
  function startNext(): ChildProcess | null {
    const next = programs.shift();
    if (!next) return null;
    // Its standard input ends with this process, however that ends, and the program with it.
    const child = spawn(next.program, next.args, {
      stdio: ['pipe', 'ignore', 'ignore'],
      windowsHide: true,
    });
    child.on('error', () => {});
    if (child.pid === undefined) return startNext();
    child.stdin.on('error', () => {});
    child.on('exit', () => {
      if (!wanted) return;
      running = startNext();
      if (running) return;
      console.warn(`[Tavolen] The display may go to sleep: ${next.program} has ended.`);
    });
    return child;
  }

  if (!running) return null;
  return {
    get id() {
      return running?.pid ?? 0;
    },
    get active() {
      return wanted && running !== null;
    },
    end() {
      wanted = false;
      running?.stdin?.end();
      running?.kill();
    },
  };
}

/** Windows asks no program for it, but this very thread. */
function keepWindowsAwake(): Wakefulness {
  let active = true;
  const require = (isRequired: boolean) =>
    import('./power')
      .then(({ requireDisplay }) => requireDisplay(isRequired))
      .catch((error) => {
        active = false;
        console.warn('[Tavolen] The display may go to sleep:', error);
      });
  require(true);
  return {
    id: process.pid,
    get active() {
      return active;
    },
    end() {
      active = false;
      require(false);
    },
  };
}

/** Programs that keep the display awake while this process lives, the best one first. */
function wakefulPrograms(
  system: NodeJS.Platform,
  desktop = '',
): { program: string; args: string[] }[] {
  if (system === 'darwin') return [{ program: 'caffeinate', args: ['-d', '-i', 'cat'] }];

  const inhibit = ['--inhibit', 'idle:suspend', '--reason', REASON, 'cat'];
  const programs = [
    {
      program: 'systemd-inhibit',
      args: ['--what=idle:sleep', '--who=Tavolen', `--why=${REASON}`, 'sh', '-c', AWAKE_ON_X],
    },
    // X needs no leave of the system.
    { program: 'sh', args: ['-c', `xset s reset && ${AWAKE_ON_X}`] },
  ];
  // These desktops ask their own session, not the system, whether the display may go dark.
  if (/gnome|unity|cinnamon|mate/i.test(desktop)) {
    programs.unshift(
      { program: 'gnome-session-inhibit', args: inhibit },
      { program: 'mate-session-inhibit', args: inhibit },
    );
  }
  if (/kde/i.test(desktop)) {
    // It hands no input on to the command that it runs.
    const untilWeEnd = ['tail', '-f', '/dev/null', `--pid=${process.pid}`];
    programs.unshift({
      program: 'kde-inhibit',
      args: ['--power', '--screenSaver', ...untilWeEnd],
    });
  }
  return programs;
}

const REASON = 'Tavolen runs a show.';

/**
 * X darkens the display by a timer of its own, after ten minutes mostly. It can only be set back, so
 * that is done until the input ends.
 */
const AWAKE_ON_X = 'while :; do xset s reset; timeout 50 cat; [ $? = 124 ] || exit; done';
