import assert from 'node:assert/strict';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, test } from 'node:test';
import { createRandom } from '../../../test/support/random';
import { createShowsInNode, type ShowsInNode } from '../../../test/support/shows';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import { until } from '../../../test/support/until';
import type { Services } from '../services';
import { followStartupCommands } from './startup-commands';

let shows: ShowsInNode;
let gala: string;
let other: string;
/** The shows whose snapshots were offered. */
let offered: string[];
/** Whether the operator opens the snapshots of these shows; the others are discarded. */
let opens: (name: string) => boolean;

beforeEach(() => {
  const folder = temporaryFolder();
  shows = createShowsInNode(folder);
  [gala, other] = ['Gala', 'Other'].map((name) => {
    const file = path.join(folder, `${name}.tavl`);
    writeFileSync(file, JSON.stringify([{ type: 'Hold', name }]));
    return file;
  }) as [string, string];
  offered = [];
});

/** Waits for what the page does with files, while its time goes on. */
const soon = (what: string, is: () => unknown) =>
  until(what, async () => {
    await shows.clock.move(100);
    return is();
  });

/** A page as it begins with what the main process hands to it. */
async function startPage(): Promise<Services> {
  const services = shows.loadPage();
  services.workspaceWindow.confirm = async (question) => {
    if (question.action !== 'openRecovery') return true;
    offered.push(question.projectName);
    return opens(question.projectName);
  };
  await followStartupCommands(services, Promise.resolve(), () => {});
  return services;
}

const startWith = (file: string) => {
  const data = readFileSync(file, 'utf8');
  shows.command.set({ type: 'open-project', source: 'test', path: file, data, waitedMs: 0 });
  return startPage();
};
const startNew = () => {
  shows.command.set({ type: 'new', source: 'test' });
  return startPage();
};

/** Works on it in two lists, and loses the page after 3 s. */
async function crash({ show }: Services, name: string): Promise<void> {
  show.addCue('Group');
  show.addCueList();
  show.addCue('Hold');
  await shows.clock.move(3000);
  await soon('the snapshot', () => left().includes(name));
  shows.command.expire();
}

const left = () => shows.snapshots().map(({ name }) => name);
const listsOf = ({ show }: Services) =>
  show.lists.map(({ cues }) => cues.map(({ name }) => name).join());

const UNTITLED = 'Untitled';
const GALA = 'Gala.tavl';
const loadAgain = startPage;
/** The stick with the show is broken. */
const startNewWithoutFile = () => {
  rmSync(gala);
  return startNew();
};
const startWithOther = () => startWith(other);
/** Where a snapshot of its own was opened at the start, so that no other one was offered. */
const fileNewAfterOther = async () => {
  const page = await startWithOther();
  await soon('the other one', () => offered.shift());
  await page.show.newProject();
  return page;
};
const fileNew = async () => {
  const page = await startNew();
  await page.show.newProject();
  return page;
};

const cells: [work: string, way: string, () => Promise<Services>, shown: string[] | 'kept'][] = [
  [UNTITLED, 'Load it again', loadAgain, ['']],
  [UNTITLED, 'New Project in the start window', startNew, ['']],
  [UNTITLED, 'File > New', fileNewAfterOther, ['']],
  [UNTITLED, 'a start with another show', startWithOther, ['Other']],
  [GALA, 'Load it again', loadAgain, ['Gala']],
  [GALA, 'New Project in the start window', startNew, 'kept'],
  [GALA, 'New Project in the start window, without its file', startNewWithoutFile, ['']],
  [GALA, 'File > New', fileNew, 'kept'],
  [GALA, 'a start with this show', () => startWith(gala), ['Gala']],
  [GALA, 'a start with another show', startWithOther, ['Other']],
];

for (const [work, way, goBackIn, shown] of cells) {
  for (const answer of ['Open Recovery', 'Discard']) {
    test(`after a crash of ${work}, ${way}: ${answer}`, async () => {
      opens = (name) => name !== work || answer === 'Open Recovery';
      if (goBackIn === fileNewAfterOther) await crash(await startWithOther(), 'Other.tavl');
      await crash(await (work === GALA ? startWith(gala) : startNew()), work);

      const page = await goBackIn();
      if (shown === 'kept') {
        await shows.clock.move(5000);
        assert.deepEqual([offered, left()], [[], [work]]);
        await page.show.loadProjectFromPayload(
          { path: gala, data: readFileSync(gala, 'utf8'), waitedMs: 0 },
          { source: 'toolbar' },
        );
      }
      await soon('the offer', () => offered.length > 0);
      assert.deepEqual(offered, [work]);
      if (answer === 'Open Recovery') {
        await soon('the work', () => !page.show.file.saved);
        const firstList = work === GALA ? 'Gala,Group Cue 1' : 'Group Cue 1';
        assert.deepEqual(
          [listsOf(page), page.show.file.path],
          [[firstList, 'Hold Cue 1'], work === GALA ? gala : null],
        );
        assert.ok(left().includes(work), 'It goes when its work is saved.');
      } else {
        await soon('its end', () => !left().includes(work));
        assert.deepEqual(listsOf(page), shown === 'kept' ? ['Gala'] : shown);
        assert.equal(page.show.file.saved, true);
      }
    });
  }
}

test('a file that is there again is not replaced unasked by the work of a lost one', async () => {
  opens = () => true;
  await crash(await startWith(gala), GALA);
  const { show } = await startNewWithoutFile();
  await soon('the work', () => !show.file.saved);
  // As on the stick of somebody else.
  writeFileSync(gala, 'theirs');
  // The operator dismisses the dialog.
  assert.equal(await show.saveProject(), false);
  assert.equal(readFileSync(gala, 'utf8'), 'theirs');
});

test('changes that the operator gives up are not offered again', async () => {
  const page = await startWith(gala);
  page.show.addCue('Hold');
  await soon('the snapshot', () => left().includes(GALA));
  // As one does to get back to the show as it was saved.
  const read = { path: gala, data: readFileSync(gala, 'utf8'), waitedMs: 0 };
  assert.equal(await page.show.loadProjectFromPayload(read, { source: 'toolbar' }), true);
  await shows.clock.move(60_000);
  assert.deepEqual([offered, listsOf(page), left()], [[], ['Gala'], []]);
});

test('no snapshot outlives the save of its work, whenever that comes', async () => {
  const random = createRandom(29);
  const { show } = await startWith(gala);
  for (let save = 0; save < 50; save += 1) {
    show.addCue('Hold');
    await shows.clock.move(random() * 4000);
    const saving = show.saveProject();
    if (random() < 0.5) await shows.clock.move(random() * 4000);
    assert.equal(await saving, true);
    assert.deepEqual(left(), []);
  }
  await shows.clock.move(60_000);
  assert.deepEqual(left(), []);
});
