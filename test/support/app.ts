/**
 * Starts the built application (`npm run build`) as an operator would, but headless, on displays
 * that the test chooses, with answers to its native dialogs. Several run side by side.
 *
 *     test('Settings opens the settings window', async (t) => {
 *       const app = await startTavolen();
 *       t.after(app.close); // also runs when the test fails
 *       const start = await app.page('start');
 *       await start.getByText('Settings').click();
 *       await app.page('settings');
 *     });
 *
 * The application runs in the working folder of the test. The pages are Playwright's.
 * `page.close({ runBeforeUnload: true })` is a click on the window's close button.
 */
import { rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Page } from 'playwright-core';
import type { TestSupport } from '../../app/main/test-support';
import type { VirtualDisplay } from '../../app/platform/chromium';
import type { Answer } from '../../app/platform/dialogs';
import { linkToBrowser } from './browser-link';
import { killProcessesOf, markedEnvironment, processesOf } from './processes';
import { type Start, startProgram } from './program';
import type { Screen } from './screen';
import { temporaryFolder } from './temporary-folder';
import { untilEqual } from './until';
import { findPage, type PageKind } from './window-page';

export interface TavolenOptions {
  /** As typed behind the program's name. */
  args?: string[];
  /** The user-data folder itself, which stays; else a new one that goes with the application. */
  userData?: string;
  /** Else one of 1920×1080. */
  displays?: VirtualDisplay[];
  /** Shows the windows there instead, for a real pointer and real keys. */
  screen?: Screen;
  /**
   * Answers to native dialogs, in order: path(s), button index, or null to dismiss;
   * `{ answer, afterMs }` leaves the box open that long. When none is left, boxes are dismissed.
   * "native" has them shown on the `screen`.
   */
  dialogs?: Answer[] | 'native';
  /** With what the workspace doesn't offer yet. */
  preRelease?: boolean;
  /** Sound takes the road of macOS. */
  soundThroughPage?: boolean;
  /** Added to the environment, such as that of a sound device. */
  environment?: NodeJS.ProcessEnv;
}

export interface RunningTavolen {
  /**
   * The page of a window, once it has loaded. Waits for the window when it isn't open yet.
   * `route` chooses among video outputs: it stands in their address as `?route=`.
   */
  page(kind: PageKind, route?: string): Promise<Page>;
  /** The lines of the main process so far. Each native dialog adds "[dialog] " and its JSON. */
  readonly log: string[];
  /** Starts the program once more with the same user-data folder, and waits until that start ends. */
  secondStart(args?: string[]): Promise<{ code: number; log: string[] }>;
  /** The exit code; 128 and the signal's number when a signal ended it. */
  readonly exited: Promise<number>;
  /** Ends the application and waits until none of its processes is left. */
  close(): Promise<void>;
}

export async function startTavolen(options: TavolenOptions = {}): Promise<RunningTavolen> {
  const scratch = temporaryFolder();
  const userData = options.userData ?? path.join(scratch, 'user-data');
  const support: TestSupport = {
    userData,
    ...(!options.screen && {
      displays: options.displays ?? [{ x: 0, y: 0, width: 1920, height: 1080 }],
    }),
    dialogs: options.dialogs ?? [],
    preRelease: options.preRelease,
    soundThroughPage: options.soundThroughPage,
  };
  const supportFile = path.join(scratch, 'test-support.json');
  await writeFile(supportFile, JSON.stringify(support));

  const environment = {
    ...markedEnvironment(userData),
    ...options.screen?.environment,
    ...options.environment,
  };
  const starts: Start[] = [];
  const start = (args: string[] = []) => {
    const begun = startProgram([`--test-support=${supportFile}`, ...args], environment);
    starts.push(begun);
    return begun;
  };
  const first = start(options.args);
  const browser = linkToBrowser(path.join(userData, 'Browser', 'DevToolsActivePort'));

  return {
    log: first.log,
    exited: first.exited,

    page: (kind, route) => findPage(browser, starts, kind, route),

    async secondStart(args) {
      const { exited, log } = start(args);
      return { code: await exited, log };
    },

    async close() {
      for (const start of starts) start.quit();
      try {
        await untilEqual(() => processesOf(userData).map(({ command }) => command), []);
      } finally {
        killProcessesOf(userData);
        await browser.end();
        await Promise.all(starts.map(({ exited }) => exited));
        await rm(scratch, { recursive: true, force: true });
      }
    },
  };
}
