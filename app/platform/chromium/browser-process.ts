import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import type { Rect } from '../platform';
import { type DebuggingPipe, openDebuggingPipe } from './debugging-pipe';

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
  /** Resolves when the process has ended. */
  readonly ended: Promise<void>;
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
  if (asRoot) switches.push('--no-sandbox', '--test-type');
  return switches;
}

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
  const child = spawn(program, browserSwitches(options, process.getuid?.() === 0), {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const pipe = openDebuggingPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const ended = endOf(child);
  await pipe.send('Browser.getVersion');
  return { pipe, ended };
}

function endOf(child: ChildProcess): Promise<void> {
  return new Promise((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
}
