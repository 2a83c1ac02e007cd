import { spawn } from 'node:child_process';
import { powershell } from './powershell';

/** Something that keeps the display, and with it the machine, awake. */
export interface Wakefulness {
  /** The process that does it. */
  readonly id: number;
  readonly active: boolean;
  end(): void;
}

/** Null when the machine has no program for it. */
export function keepDisplayAwake(): Wakefulness | null {
  for (const { program, args } of wakefulPrograms(process.platform, process.env)) {
    // Its standard input ends with this process, and with that the program, however we end.
    const child = spawn(program, args, {
      stdio: ['pipe', 'ignore', 'ignore'],
      windowsHide: true,
    });
    child.on('error', () => {});
    if (child.pid === undefined) continue;

    let wanted = true;
    child.stdin.on('error', () => {});
    child.on('exit', () => {
      if (wanted) console.warn(`[Tavolen] The display may go to sleep: ${program} has ended.`);
    });
    return {
      id: child.pid,
      get active() {
        return wanted && child.exitCode === null && child.signalCode === null;
      },
      end() {
        wanted = false;
        child.stdin.end();
      },
    };
  }
  return null;
}

/** Programs that keep the display awake until their standard input ends; the first one found does. */
export function wakefulPrograms(
  system: NodeJS.Platform,
  environment: Readonly<Record<string, string | undefined>>,
): { program: string; args: string[] }[] {
  if (system === 'win32') return [powershell(STAY_AWAKE)];
  if (system === 'darwin') return [{ program: 'caffeinate', args: ['-d', '-i', 'cat'] }];

  // GNOME asks its own session, not the system's, whether it may dim the display.
  const gnome = /gnome|unity/i.test(environment.XDG_CURRENT_DESKTOP ?? '');
  return [
    ...(gnome
      ? [
          {
            program: 'gnome-session-inhibit',
            args: ['--inhibit', 'idle:suspend', '--reason', REASON, 'cat'],
          },
        ]
      : []),
    {
      program: 'systemd-inhibit',
      args: ['--what=idle:sleep', '--who=Tavolen', `--why=${REASON}`, 'cat'],
    },
  ];
}

const REASON = 'Tavolen runs a show.';

/** 2147483651: until told otherwise, both the display and the system are required. */
const STAY_AWAKE = `
$power = Add-Type -PassThru -Namespace Tavolen -Name Power -MemberDefinition '
  [DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint state);'
[void]$power::SetThreadExecutionState([uint32]2147483651)
$input | Out-Null
`;
