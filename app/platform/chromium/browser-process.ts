import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import type { Rect } from '../platform';
import { type DebuggingPipe, openDebuggingPipe, unlessGone } from './debugging-pipe';

/** A browser that hangs is killed after this. */
const LONGEST_END_MS = 5000;

export interface VirtualDisplay extends Rect {
  workArea?: Rect;
}

export interface BrowserOptions {
  /** The folder where the browser keeps what pages store. */
  profile: string;
  /** Where the windows appear: on the machine's screen, or on displays that nobody sees. */
  displays: 'real' | readonly VirtualDisplay[];
  /** Lets a test driver connect; the port then stands in the profile's `DevToolsActivePort`. */
  debuggingPort?: boolean;
  gpuAcceleration?: boolean;
  hardwareDecoding?: boolean;
}

export interface BrowserProcess {
  readonly pipe: DebuggingPipe;
  /** Shows an address in a window of its own, without address bar and tabs. */
  open(address: string): Promise<unknown>;
  /** Resolves when the process has ended. */
  readonly ended: Promise<void>;
  /** Ends it, with what its pages have stored kept. */
  end(): Promise<void>;
}

export function browserSwitches(options: BrowserOptions, asRoot: boolean): string[] {
  const { displays } = options;
  const switches = [
    `--user-data-dir=${options.profile}`,
    '--remote-debugging-pipe',
    '--no-startup-window',
    '--no-first-run',
    '--no-default-browser-check',
    '--allow-file-access-from-files',
    '--autoplay-policy=no-user-gesture-required',
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-quic',
    '--audio-buffer-size=256',
  ];
  if (displays === 'real') switches.push('--force-app-mode');
  else switches.push('--headless=new', `--screen-info=${displays.map(screenInfo).join('')}`);
  if (options.debuggingPort) switches.push('--remote-debugging-port=0');
  if (options.gpuAcceleration === false) switches.push('--disable-gpu');
  if (options.hardwareDecoding === false) switches.push('--disable-accelerated-video-decode');
  return [...switches, ...rootSwitches(asRoot)];
}

/** For a further start of the browser, which opens a window of the one that runs. */
export function windowSwitches(
  { profile }: Pick<BrowserOptions, 'profile'>,
  asRoot: boolean,
  address: string,
): string[] {
  return [`--user-data-dir=${profile}`, ...rootSwitches(asRoot), `--app=${address}`];
}

/** Root has no sandbox; the second switch hides the browser's warning about that. */
const rootSwitches = (asRoot: boolean) => (asRoot ? ['--no-sandbox', '--test-type'] : []);

function screenInfo({ x, y, width, height, workArea }: VirtualDisplay): string {
  const insets = workArea && {
    workAreaLeft: workArea.x - x,
    workAreaTop: workArea.y - y,
    workAreaRight: x + width - workArea.x - workArea.width,
    workAreaBottom: y + height - workArea.y - workArea.height,
  };
  const texts = Object.entries(insets ?? {}).map(([side, inset]) => ` ${side}=${inset}`);
  return `{${x},${y} ${width}x${height}${texts.join('')}}`;
}

/** Starts the browser; rejects when it ends before it has answered. */
export async function startBrowser(
  program: string,
  options: BrowserOptions,
): Promise<BrowserProcess> {
  const asRoot = process.getuid?.() === 0;
  const child = spawn(program, browserSwitches(options, asRoot), {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const ended = endOf(child).then(() => undefined);
  const pipe = openDebuggingPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  await pipe.send('Browser.getVersion');

  return {
    pipe,
    ended,
    async open(address) {
      if (options.displays !== 'real') {
        await pipe.send('Target.createTarget', { url: address, newWindow: true });
        return;
      }
      // The second start hands the address over to the first and ends.
      const second = spawn(program, windowSwitches(options, asRoot, address), { stdio: 'ignore' });
      const code = await endOf(second);
      if (code !== 0) throw new Error(`The browser opened no window (exit code ${code}).`);
    },
    async end() {
      const kill = setTimeout(() => child.kill('SIGKILL'), LONGEST_END_MS);
      await unlessGone(pipe.send('Browser.close'));
      await ended;
      clearTimeout(kill);
    },
  };
}

/** Resolves with the exit code, or null when the program was killed or couldn't be started. */
function endOf(child: ChildProcess): Promise<number | null> {
  return new Promise((resolve) => {
    child.once('exit', resolve);
    child.once('error', () => resolve(null));
  });
}
