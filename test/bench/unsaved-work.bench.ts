/*
 * Opens a show of 5,000 cues, then compares the longest standstill during a recovery snapshot and
 * during a save with that of a single `JSON.stringify` over a similar amount of data. A small
 * DevTools client on a WebSocket runs expressions in the page. A measurement arms `watch()`, lets
 * the work happen and reads `longestStandstill()`, which also stops the timer; the medians are
 * compared at the end.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { startTavolen } from '../support/app';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';
import { showFigure } from './figures';

/**
 * How long the page stands still for a snapshot and for a save. GO waits as long. Playwright would
 * listen to the page's messages, which makes large ones several times slower, so nobody but this
 * speaks with the page.
 */

const CUES = 5_000;
const RUNS = 10;

const userData = temporaryFolder();
const show = path.join(userData, 'Premiere.tavl');
const cues = Array.from({ length: CUES }, (_, row) => ({
  type: 'Audio',
  number: `${row + 1}`,
  name: `Cue ${row + 1}`,
  file: `/shows/premiere/sounds/scene-${row}.wav`,
  mixerOutputRouting: Array.from({ length: 10 }, (_, output) => ({ output: output + 1 })),
}));
writeFileSync(show, JSON.stringify({ cues }));
const app = await startTavolen({ userData, args: [show] });
const page = await connectToPage();
await until('the show', () => page.evaluate(`/Tavolen \\S+ ready/.test(drawer.textContent)`));
// The timer ticks as often as the page lets it, so a long gap between two ticks is time in which
// nothing else could run. With ticks at 0, 5, 9 and 120 ms the result is 111. The reading also
// counts the gap since the last tick, as the work may have ended before another tick came.
await page.evaluate(`
  globalThis.watch = () => {
    let last = performance.now();
    let longest = 0;
    const timer = setInterval(() => {
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
    });
    globalThis.longestStandstill = () => {
      clearInterval(timer);
      return Math.max(longest, performance.now() - last);
    };
  };
`);

const snapshots: number[] = [];
const saves: number[] = [];
for (let run = 0; run < RUNS; run += 1) {
  // Taken before the click, so that only a file written afterwards ends the wait below.
  const before = snapshotTime();
  await page.evaluate('addHoldBtn.click()');
  // A snapshot begins 2 s after a change; until then the change itself is drawn.
  await wait(1000);
  await page.evaluate('watch()');
  await until('the snapshot', () => snapshotTime() > before);
  snapshots.push(Number(await page.evaluate('longestStandstill()')));

  await page.evaluate('watch()');
  await page.pressSave();
  await until('the save', () => page.evaluate(`statusSaveState.textContent === '✓ Saved'`));
  saves.push(Number(await page.evaluate('longestStandstill()')));
}
// What it would take at one go. Each cue of the first list stands in the file twice.
const [stored] = JSON.parse(readFileSync(show, 'utf8')).cues;
// The array repeats one object 10,000 times, but `JSON.stringify` writes it out each time. The
// closing 0 becomes the value of the expression in place of the array.
await page.evaluate(`globalThis.saved = Array(${2 * CUES}).fill(${JSON.stringify(stored)}); 0`);
const wholes: number[] = [];
for (let run = 0; run < RUNS; run += 1) {
  // Both calls run in one task, so no tick can split the time that the writing takes.
  await page.evaluate('watch(); JSON.stringify(saved, null, 2)');
  wholes.push(Number(await page.evaluate('longestStandstill()')));
}
await app.close();

/**
 * Sorts the given array in place. With ten runs it takes index 5, the upper of the two middle
 * values.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(RUNS / 2)] ?? NaN;
console.log(`${CUES} cues take ${median(wholes).toFixed()} ms to write out at one go.`);
for (const [what, times] of Object.entries({ snapshot: snapshots, save: saves })) {
  console.log(`A ${what} holds the page up for ${median(times).toFixed()} ms.`);
  await showFigure({
    name: `The page stands still for a ${what}, beside that`,
    atMost: 0.33,
    runs: 1,
    warm: true,
    // The runs are already over, so this only divides two medians: 30 ms beside 120 ms gives 0.25.
    measure: () => median(times) / median(wholes),
  });
}

/** When the last snapshot was written; 0 when there is none. */
function snapshotTime(): number {
  try {
    const folder = path.join(userData, 'Recovery');
    const files = readdirSync(folder).filter((name) => name.endsWith('.recovery.json'));
    // The leading 0 keeps an empty folder from giving -Infinity.
    return Math.max(0, ...files.map((name) => statSync(path.join(folder, name)).mtimeMs));
  } catch {
    // A folder that isn't there yet counts as no snapshot, so the callers can simply ask again.
    return 0;
  }
}

async function connectToPage() {
  const address = await until('the page', async () => {
    try {
      const portFile = path.join(userData, 'Browser', 'DevToolsActivePort');
      const [port] = readFileSync(portFile, 'utf8').split('\n');
      const reply = await fetch(`http://127.0.0.1:${port}/json/list`);
      const pages = (await reply.json()) as { url: string; webSocketDebuggerUrl: string }[];
      return pages.find(({ url }) => url.endsWith('workspace.html'))?.webSocketDebuggerUrl;
    } catch {
      // Early in the start the port file is missing or nothing answers on the port. That is no
      // failure yet, just as a page that isn't listed yet gives undefined.
      return null;
    }
  });
  const socket = new WebSocket(address);
  await new Promise((open) => socket.once('open', open));
  // Replies are matched to their questions by id. A message without a known id finds no entry and
  // is dropped.
  const waiting = new Map<number, (result: { result?: { value?: unknown } }) => void>();
  socket.on('message', (data) => {
    const { id, result } = JSON.parse(String(data));
    waiting.get(id)?.(result ?? {});
    waiting.delete(id);
  });
  let asked = 0;
  const send = (method: string, params: object) => {
    asked += 1;
    socket.send(JSON.stringify({ id: asked, method, params }));
    // Setting the entry after sending is early enough: a reply is handled in a later turn of the
    // event loop. The executor runs at once, so `asked` is still the id just sent.
    return new Promise<{ result?: { value?: unknown } }>((answer) => waiting.set(asked, answer));
  };
  return {
    // Only primitive results arrive as `value`; an expression that yields an object gives
    // undefined here.
    evaluate: async (expression: string) =>
      (await send('Runtime.evaluate', { expression })).result?.value,
    async pressSave() {
      // In the DevTools protocol modifier 2 is Ctrl, so this is Ctrl+S.
      const key = { key: 's', code: 'KeyS', windowsVirtualKeyCode: 83, modifiers: 2 };
      await send('Input.dispatchKeyEvent', { type: 'keyDown', ...key });
      await send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
    },
  };
}
