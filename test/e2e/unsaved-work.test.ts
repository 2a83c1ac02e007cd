import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { describe, test } from 'node:test';
import { type RunningTavolen, startTavolen } from '../support/app';
import { crashAndLoadAgain } from '../support/crash';
import { processesOf } from '../support/processes';
import { newProject } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until, untilEqual } from '../support/until';

const TABS = ['Main Cue List (1)', 'Cue List 2 (2)'];

describe('a show that was never saved comes back whole when', () => {
  /** Works in two lists until a snapshot has all of it. */
  async function work(app: RunningTavolen, userData: string) {
    const page = await newProject(app);
    for (const name of ['Hold', '+', 'Group', 'Hold']) {
      await page.getByRole('button', { name, exact: true }).click();
    }
    await untilEqual(() => keptCues(userData), ['Hold Cue 1', 'Group Cue 1, Hold Cue 1']);
    return page;
  }

  test('the page crashes', async (t) => {
    const userData = temporaryFolder();
    const app = await startTavolen({ userData });
    t.after(app.close);
    const page = await work(app, userData);
    const evaluate = await crashAndLoadAgain(page);
    await until('the offer', () =>
      evaluate(`[...document.querySelectorAll('dialog button')]
        .find((button) => button.textContent === 'Open Recovery')?.dispatchEvent(new Event('click'))`),
    );
    await until('both lists, which no file holds', async () => {
      const text = String(await evaluate('document.body.innerText'));
      return [...TABS, '● Unsaved'].every((part) => text.includes(part));
    });
  });

  const deaths: [what: string, command: RegExp, NodeJS.Signals][] = [
    ['the browser dies', /^(?!.*--type=).*--remote-debugging-pipe/s, 'SIGKILL'],
    ['the main process dies', /main\/main\.js/, 'SIGKILL'],
    ['the system ends the program, as at a log-off', /main\/main\.js/, 'SIGTERM'],
  ];
  for (const [what, command, signal] of deaths) {
    test(what, async (t) => {
      const userData = temporaryFolder();
      let app = await startTavolen({ userData });
      t.after(() => app.close());
      await work(app, userData);
      const victim = processesOf(userData).find((process) => command.test(process.command));
      process.kill(victim?.id ?? NaN, signal);
      await app.exited;
      await app.close();

      app = await startTavolen({ userData });
      const page = await newProject(app);
      await page.getByRole('button', { name: 'Open Recovery' }).click();
      for (const name of TABS) await page.getByRole('tab', { name }).waitFor();
      await page.getByText('● Unsaved').waitFor();
    });
  }
});

/** The names of the cues in each list of the only snapshot. */
function keptCues(userData: string): string[] {
  try {
    const folder = path.join(userData, 'Recovery');
    const [file = ''] = readdirSync(folder).filter((name) => name.endsWith('.recovery.json'));
    const { data } = JSON.parse(readFileSync(path.join(folder, file), 'utf8'));
    const { cuelists }: { cuelists: { cues: { name: string }[] }[] } = JSON.parse(data);
    return cuelists.map(({ cues }) => cues.map(({ name }) => name).join(', '));
  } catch {
    // There is none yet.
    return [];
  }
}
