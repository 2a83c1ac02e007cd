import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { type BrowserOptions, browserSwitches, windowSwitches } from './browser-switches';
import { type DebuggingPipe, openDebuggingPipe, unlessGone } from './debugging-pipe';
import { useBlackWindows } from './gtk-theme';
import { prepareProfile } from './profile';

/** A browser that hangs is killed after this. */
const LONGEST_END_MS = 5000;
/** For the browser to write what its pages have stored. */
const STORING_MS = 200;
/** When Tavolen was killed and starts again, its last browser may still be ending. */
const LONGEST_WAIT_FOR_PROFILE_MS = 10_000;
/**
 * The exit codes of a browser that finds its profile in use: 0 when it has handed over to the one
 * that runs, 21 when it can't since it is headless.
 */
const PROFILE_IN_USE: readonly (number | null)[] = [0, 21];

export interface BrowserProcess {
  readonly pipe: DebuggingPipe;
  /** Shows an address in a window of its own, without address bar and tabs. */
  open(address: string): Promise<unknown>;
  /** Resolves when the process has ended. */
  readonly ended: Promise<void>;
  /** Ends it, with what its pages have stored kept. Answers whether it had died before. */
  end(): Promise<boolean>;
}

/** Starts the browser; rejects when it ends before it has answered. */
export async function startBrowser(
  program: string,
  options: BrowserOptions,
): Promise<BrowserProcess> {
  const asRoot = process.getuid?.() === 0;
  prepareProfile(options.profile);
  const latest = performance.now() + LONGEST_WAIT_FOR_PROFILE_MS;
  const environment = { ...process.env, ...useBlackWindows(options.profile) };
  const start = () => launch(program, browserSwitches(options, asRoot), environment);
  let { child, exitCode, pipe } = start();
  while (!(await unlessGone(pipe.send('Browser.getVersion')))) {
    const code = await exitCode;
    if (!PROFILE_IN_USE.includes(code) || performance.now() > latest) {
      throw new Error(`${program} ended with code ${code}`);
    }
    await wait(100);
    ({ child, exitCode, pipe } = start());
  }

  return {
    pipe,
    ended: exitCode.then(() => undefined),
    async open(address) {
      if (options.displays !== 'real') {
        await pipe.send('Target.createTarget', { url: address, newWindow: true });
        return;
      }
      // The second start hands the address over to the first and ends.
      const second = spawn(program, windowSwitches(options, asRoot, address), { stdio: 'ignore' });
      const code = await endOf(second);
      if (code !== 0) throw new Error(`The browser opened no window: it ended with code ${code}`);
    },
    async end() {
      let hangs = false;
      const kill = setTimeout(() => {
        hangs = true;
        child.kill('SIGKILL');
      }, LONGEST_END_MS);
      const wasThere = await unlessGone(closePages(pipe).then(() => true));
      await unlessGone(pipe.send('Browser.close'));
      const code = await exitCode;
      clearTimeout(kill);
      // It ends by itself, with 0, once its last window has closed.
      return !wasThere && !hangs && code !== 0;
    },
  };
}

/**
 * The browser writes what pages have stored once the last of them has gone, but doesn't wait for
 * that when it ends: on a busy machine the last changes would be lost.
 */
async function closePages(pipe: DebuggingPipe): Promise<void> {
  const { targetInfos } = await pipe.send('Target.getTargets');
  const pages = targetInfos.filter(({ type }) => type === 'page');
  await Promise.allSettled(
    pages.map(({ targetId }) => pipe.send('Target.closeTarget', { targetId })),
  );
  await wait(STORING_MS);
}

function launch(program: string, switches: string[], env: NodeJS.ProcessEnv) {
  const child = spawn(program, switches, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env,
  });
  const pipe = openDebuggingPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  return { child, exitCode: endOf(child), pipe };
}

/** Resolves with the exit code, or null when the program was killed or couldn't be started. */
function endOf(child: ChildProcess): Promise<number | null> {
  return new Promise((resolve) => {
    child.once('exit', resolve);
    child.once('error', () => resolve(null));
  });
}
