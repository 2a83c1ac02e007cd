import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { setImmediate as otherWorkDone } from 'node:timers/promises';
import { createHandClock, type HandClock } from '../../../../test/support/clock';
import type { PageBridge } from '../../../bridge/page-bridge';
import type { RecoveryCandidate } from '../../../bridge/requests/shows';
import { createServices } from '../../create-services';
import type { ActiveCue } from '../../playback';
import { findStakes } from '../../question';
import type { Services } from '../../services';

const GALA = '/shows/Gala.tavl';
/**
 * Its one cue has a name that no other cue here gets, so `names()` tells whether this show was
 * opened.
 */
const OTHER = JSON.stringify({ cues: [{ id: 'o', type: 'Hold', name: 'Other' }] });

let services: Services;
let clock: HandClock;
/** What the main process was asked, in order. */
let asked: string[];
/**
 * The bridge looks a reply up at the moment of the request, so a test may swap an entry while an
 * earlier request still waits for its own.
 */
let answers: Partial<PageBridge>;
/** The titles of the questions; the operator answers the first one with the first of `says`. */
let questions: string[];
/**
 * Each question takes one answer from the front. Once the list is empty the answer is no, so a
 * question that a test did not expect stops the command.
 */
let says: boolean[];

beforeEach(() => {
  // No file dialog is open that a command could close.
  [asked, answers, questions, says] = [[], { closeFileDialog: async () => false }, [], []];
  clock = createHandClock();
  // The target stays empty: the proxy makes a function for whatever name is read, so a new request
  // needs no entry here.
  const bridge = new Proxy({} as PageBridge, {
    get:
      (_, name: keyof PageBridge) =>
      async (...given: unknown[]) => {
        // Noted before the reply is awaited, so a request that is never answered is in the list,
        // too.
        asked.push(name);
        const answer = answers[name] as ((...given: unknown[]) => unknown) | undefined;
        return answer ? answer(...given) : { ok: true };
      },
  });
  services = createServices({ clock, bridge });
  services.log = () => {};
  services.playback.shutdown = async () => {};
  // The inner function is the one that ends the message. Callers keep it and call it later, so it
  // has to be there.
  services.workspaceWindow.setTemporaryStatusMessage = () => () => {};
  services.workspaceWindow.showWork = (text) =>
    services.workspaceWindow.setTemporaryStatusMessage(text, 0);
  services.workspaceWindow.confirm = async (question) => {
    // Questions about leaving the show are answered with yes, and not noted, when nothing is
    // unsaved and no cue runs. `questions` therefore holds only what an operator would really have
    // been asked.
    if (question.action === 'leave') {
      const { show, playback } = services;
      const stakes = findStakes(show.file, playback.activeCues(), question.agreed);
      if (!stakes.isUnsaved && stakes.runningCount === 0) return true;
    }
    questions.push('way' in question ? question.way : question.action);
    return says.shift() ?? false;
  };
  // With this cue the show is unsaved from the start, so leaving it brings a question until a test
  // saves it.
  services.show.addCue('Hold');
});

/** A reply of the main process that comes when the test says so. */
function later<Reply>() {
  // A promise runs its function at once, so `come` is already the real one when it is returned;
  // the empty function only satisfies the type.
  let come = (_: Reply) => {};
  const reply = new Promise<Reply>((resolve) => {
    come = resolve;
  });
  return { reply, come };
}

/** A show as it is read just after it was chosen. */
const chosen = (path: string, data: string) => ({ path, data, waitedMs: 0 });

/** The reply to an import, so long after the package was chosen. */
const imported = (path: string, data: string, waitedMs = 0) => ({
  ...({ ok: true, canceled: false, path, data, waitedMs } as const),
  ...{ mediaCount: 0, missingMedia: [], externalMedia: [], packagePath: '', importFolder: '' },
});

/**
 * Leaves the answer of the save dialog in place, so a later "Save As" in the same test gets this
 * path again unless it is replaced.
 */
async function saveAsGala(): Promise<void> {
  answers.showSaveDialog = async () => GALA;
  assert.equal(await services.show.saveAs(), true);
}

const names = () => services.show.visible.cues.map(({ name }) => name).join();

test('what is edited while a save runs is still unsaved after it', async () => {
  const { show } = services;
  await saveAsGala();
  assert.deepEqual([show.file.name, show.file.saved], ['Gala', true]);

  show.addCue('Hold');
  const written = later<{ ok: true }>();
  answers.saveShow = () => written.reply;
  const saving = show.saveProject();
  // Lets the save get as far as its request. Only then is the cue below an edit that the written
  // text lacks; added earlier, it would be part of it.
  await otherWorkDone();
  show.addCue('Group');
  written.come({ ok: true });
  assert.equal(await saving, true);
  assert.equal(show.file.saved, false);

  assert.equal(await show.saveProject(), true);
  assert.equal(show.file.saved, true);
  // Nothing was edited since the last good save, so it is the failure alone that makes the show
  // unsaved here.
  answers.saveShow = async () => ({ ok: false, error: 'the drive is gone' });
  assert.equal(await show.saveProject(), false);
  assert.equal(show.file.saved, false, 'its file may be gone, too');
});

test('Save goes into the file that "Save As" is still writing', async () => {
  const { show } = services;
  await saveAsGala();
  const written = later<{ ok: true }>();
  const files: string[] = [];
  answers.saveShow = ({ filePath }) => {
    files.push(filePath);
    return written.reply;
  };
  const copy = '/shows/Gala 2.tavl';
  answers.showSaveDialog = async () => copy;
  const savingAs = show.saveAs();
  await otherWorkDone();
  const saving = show.saveProject();
  // Both writes are given the same promise, so this one call answers the second as well, which is
  // sent only after the first is done.
  written.come({ ok: true });
  assert.deepEqual([await savingAs, await saving], [true, true]);
  // The second path is the copy because Save looks up its file when its turn comes. Looked up at
  // the call, it would still be Gala.tavl.
  assert.deepEqual([files, show.file.path], [[copy, copy], copy]);
});

test('closing waits for a save under way, and asks about what that lacks', async () => {
  const { show } = services;
  await saveAsGala();
  for (const [isEdited, asks] of [
    [false, []],
    [true, ['Close Project']],
  ] as const) {
    show.addCue('Hold');
    const written = later<{ ok: true }>();
    answers.saveShow = () => written.reply;
    const saving = show.saveProject();
    await otherWorkDone();
    // Comes after the save has noted its state, so the show is still unsaved when that save
    // succeeds, and closing has something to ask about.
    if (isEdited) show.addCue('Hold');
    questions = [];
    // The refusal keeps the show open, so that the second round has one to work with.
    answers.closeProject = async () => ({ ok: false, error: 'there is no other window' });
    const closing = show.requestMorvaneProjectClose('menu');
    await clock.move(1000);
    // A second after the command there is still no question: whether one is needed is known only
    // when the save has ended.
    assert.deepEqual(questions, []);
    written.come({ ok: true });
    await saving;
    await clock.move(1000);
    await closing;
    assert.deepEqual(questions, asks);
  }
});

test('what waits to end the show is given up when a save fails', async () => {
  const { show, settings, workspaceWindow } = services;
  await saveAsGala();
  // With yes to everything, no answer of the operator can be the reason why a command below
  // returns false.
  workspaceWindow.confirm = async () => true;
  settings.set('confirmations.closeUnsavedProject', false, 'test');
  const log: string[] = [];
  services.log = (line) => log.push(line);
  answers.showOpenDialog = async () => '/shows/Other.tavl';
  answers.openShow = async (path = '') => ({ path, data: OTHER });
  const ends = {
    'Close Project': () => show.requestMorvaneProjectClose('menu'),
    Exit: () => show.requestMorvaneExit('menu'),
    'New Project': () => show.newProject(),
    'Open Project': () => show.openProject(),
  };
  for (const [way, end] of Object.entries(ends)) {
    const written = later<{ ok: false; error: string }>();
    answers.saveShow = () => written.reply;
    const saving = show.saveProject();
    await otherWorkDone();
    // `ending` is given while the save runs and `late` after it has failed; both must be given up.
    const ending = end();
    await clock.move(1000);
    written.come({ ok: false, error: 'the stick is gone' });
    await clock.move(1000);
    // Nobody who has come as far as the menu by now has read that it failed.
    const late = end();
    await clock.move(1000);
    const ended = [await saving, await ending, await late];
    // The cue's name shows that the old show is still open. Had one of the commands gone through,
    // the next round would start with a different one.
    assert.deepEqual([...ended, names()], [false, false, false, 'Hold Cue 1'], way);
    assert.equal(log.at(-1), `${way}: given up, since the save has failed meanwhile.`);
  }
  // Where the operator is asked about unsaved changes, the question says it.
  settings.set('confirmations.closeUnsavedProject', true, 'test');
  assert.equal(await show.newProject(), true);
});

test('the message of a failure ends with what works after it', async () => {
  const { show, workspaceWindow } = services;
  // Stands for what is on the screen: showing a message adds it, and the function that is returned
  // takes it away again.
  const shown = new Set<string>();
  workspaceWindow.setTemporaryStatusMessage = (message) => {
    shown.add(message);
    return () => shown.delete(message);
  };
  const fail = async (what: 'Save' | 'Open') => {
    if (what === 'Save') await show.saveProject();
    else await show.loadProjectFromPayload(chosen('/bad', '{'), { source: 'toolbar' });
    assert.deepEqual([...shown], [`${what} failed`]);
  };
  await saveAsGala();
  const disk = { isFull: true };
  answers.saveShow = async () =>
    disk.isFull ? { ok: false, error: 'no space left' } : { ok: true };
  await fail('Save');
  disk.isFull = false;
  // Success ends the message of the earlier failure at once, without the clock having moved.
  await show.saveProject();
  assert.equal(shown.size, 0);
  await fail('Open');
  await show.newProject();
  assert.equal(shown.size, 0);
});

test('what is no show leaves the open one as it is, and playing', async () => {
  const { show, playback } = services;
  await saveAsGala();
  // The text is read before anything is stopped, so bad data must never get as far as this call.
  playback.shutdown = () => assert.fail('The show was stopped.');
  const { file } = show;
  // Such a show could be opened, but never be saved.
  const deep = `[{"notes": ${'['.repeat(10_000)}${']'.repeat(10_000)}}]`;
  // In turn: JSON that breaks off, an object without cues, a list of numbers, a cue list without
  // cues, no object at all, and notes nested 10,000 deep.
  const noShows = ['{"cues": [', '{}', '[1, 2]', '{"cuelists": [{"id": "cl_1"}]}', 'null', deep];
  for (const data of noShows) {
    const how = { source: 'toolbar' };
    assert.equal(await show.loadProjectFromPayload(chosen('/bad', data), how), false, data);
  }
  // Compares all fields of the file, so the count of changes must not have moved either.
  assert.deepEqual([names(), show.file], ['Hold Cue 1', file]);
});

test('whoever changed the show or started a cue since the question is asked again', async () => {
  const { show, playback } = services;
  const since = {
    async 'the show was changed'() {
      await saveAsGala();
      show.addCue('Hold');
    },
    async 'a cue was started'() {
      // The entry has no content: that something is running is enough to bring the second
      // question.
      playback.activeCues = () => [{} as ActiveCue];
    },
  };
  for (const [what, happen] of Object.entries(since)) {
    const chosen = later<string>();
    answers.showOpenDialog = () => chosen.reply;
    answers.openShow = async (path = '') => ({ path, data: OTHER });
    questions = [];
    // Yes to the question before the file dialog, no to the one after it. The show is unsaved in
    // both rounds when the first is asked.
    says = [true, false];
    const opening = show.openProject();
    await otherWorkDone();
    // A second click.
    assert.equal(await show.openProject(), false);
    // The operator agreed to lose what was at stake before this. What is added here was not part
    // of that answer, so it must be asked about before the show is replaced.
    await happen();
    chosen.come('/shows/Other.tavl');
    await clock.move(1000);
    assert.equal(await opening, false);
    assert.deepEqual(questions, ['Open Project', 'Open Project'], what);
    assert.equal(show.file.path, GALA);
  }
});

test('a command that is given again takes the place of its forgotten dialog', async () => {
  const { show } = services;
  const log: string[] = [];
  services.log = (line) => log.push(line);
  const forgotten = later<null>();
  answers.showSaveDialog = () => forgotten.reply;
  const first = show.saveAs();
  await otherWorkDone();
  answers.closeFileDialog = async () => {
    // The closed dialog reports its null only after the reply that it was closed, so the new
    // command is already under way when the old one ends.
    setImmediate(forgotten.come, null);
    return true;
  };
  answers.showSaveDialog = async () => GALA;
  assert.deepEqual([await show.saveAs(), await first], [true, false]);
  // There is no "Save cancelled" from the first command. It was replaced rather than canceled, and
  // `saveAs` tells the two apart by undefined and null.
  assert.deepEqual(log, [`Saved show to ${GALA}`]);
});

test('a show that comes late replaces nothing', async () => {
  const { show, playback } = services;
  const log: string[] = [];
  services.log = (line) => log.push(line);
  const readAtOnce: PageBridge['openShow'] = async (path = '') => ({ path, data: OTHER });
  answers.openShow = readAtOnce;
  const open = (path: string) => {
    answers.showOpenDialog = async () => path;
    return show.openProject();
  };
  const late = '/silent/Late.tavl';
  const data = JSON.stringify([{ name: 'Late' }]);
  /** Each has a show come 2 s after it was chosen. */
  const ways = {
    async Open() {
      const read = later<{ path: string; data: string }>();
      answers.openShow = () => read.reply;
      const opening = open(late);
      await clock.move(1000);
      // The first request keeps its own promise; this is for the show that is opened in between,
      // which must arrive at once.
      answers.openShow = readAtOnce;
      return async () => {
        read.come({ path: late, data });
        assert.equal(await opening, false);
      };
    },
    async Import() {
      const unpacked = later<ReturnType<typeof imported>>();
      answers.importMorvanePackage = () => unpacked.reply;
      const importing = show.importMorvanePackageFromFileMenu();
      await clock.move(1000);
      return async () => {
        // The package was chosen 1000 ms before the other event and comes 1000 ms after it. With
        // 2000 ms taken off the present time, the choice lies before that event, so it counts as
        // late.
        unpacked.come(imported(late, data, 2000));
        await importing;
      };
    },
  };
  // The last column is what is open afterwards. It is empty in the third row, too, since the new
  // show of the second row is still there.
  const since: [what: string, happen: () => unknown, names: string][] = [
    ['another show was asked for', () => open('/shows/Quick.tavl'), 'Other'],
    ['another show was asked for', () => show.newProject(), ''],
    ['a cue was started', () => (playback.lastStart = () => clock.now()), ''],
  ];
  says = Array(9).fill(true);
  for (const [way, choose] of Object.entries(ways)) {
    // Takes back the start that the last row of the previous round left behind, which would
    // otherwise make the first row fail for the wrong reason.
    playback.lastStart = () => 0;
    for (const [what, happen, shown] of since) {
      const come = await choose();
      await Promise.all([happen(), clock.move(1000)]);
      // Drops the lines of whatever was opened in between, so that the first line left is the
      // refusal.
      log.length = 0;
      await come();
      assert.equal(names(), shown, way);
      assert.equal(log[0], `${late} came late and was not opened: ${what} meanwhile.`);
    }
  }
});

test('what is being typed when a package has come counts as a change, too', async () => {
  const { show, editInProgress } = services;
  await saveAsGala();
  const said: string[] = [];
  services.workspaceWindow.setTemporaryStatusMessage = (message) => {
    said.push(message);
    return () => said.push('forgotten');
  };
  const unpacked = later<Awaited<ReturnType<PageBridge['importMorvanePackage']>>>();
  answers.importMorvanePackage = () => unpacked.reply;
  const importing = show.importMorvanePackageFromFileMenu();
  await otherWorkDone();
  assert.ok(asked.includes('importMorvanePackage'));
  const [cue] = show.visible.cues;
  assert.ok(cue);
  // The typing becomes an edit only when it is stored. The show was saved before, so this edit
  // alone brings the question, and the missing answer in `says` means no.
  editInProgress.store = () =>
    show.edit({ undo: 'Edit' }, (write) => write.cue(cue, { name: 'Typed' }));
  unpacked.come(imported('/shows/Other.tavl', OTHER));
  await clock.move(1000);
  await importing;
  assert.deepEqual([questions, names()], [['Import Tavolen Package'], 'Typed']);
  // Whoever keeps the open show reads of no failure, and resumes that one after a restart, too.
  assert.ok(!asked.includes('rememberProject'));
  // The message about the import is ended, and no message of a failure follows it.
  assert.deepEqual(said, ['Importing Tavolen package…', 'forgotten']);
});

test('an Exit that waits for a package is given up when that fails, or the work goes on', async () => {
  const { show, playback } = services;
  await saveAsGala();
  const log: string[] = [];
  services.log = (line) => log.push(line);
  type Reply = Awaited<ReturnType<PageBridge['exportMorvanePackage']>>;
  const canceled: Reply = { ok: true, outcome: { canceled: true } };
  // The order counts: the third row sets a late start, and the fourth takes it back so that
  // nothing stands in the way of the Exit. A canceled export is no failure.
  const cases: [since: string | null, reply: Reply, happen: () => unknown][] = [
    ['the package has failed', { ok: false, error: 'no space left' }, () => {}],
    ['another show was asked for', canceled, () => show.newProject()],
    ['a cue was started', canceled, () => (playback.lastStart = () => clock.now())],
    [null, canceled, () => (playback.lastStart = () => 0)],
  ];
  for (const [since, reply, happen] of cases) {
    const packed = later<Reply>();
    answers.exportMorvanePackage = () => packed.reply;
    show.exportMorvanePackageFromFileMenu();
    await clock.move(1000);
    const exiting = show.requestMorvaneExit('menu');
    await clock.move(1000);
    await Promise.all([happen(), clock.move(1000)]);
    packed.come(reply);
    await clock.move(1000);
    const isExited = since === null;
    // `asked` is not emptied between the rounds, so the first three also prove that no earlier one
    // has quit.
    assert.deepEqual([await exiting, asked.includes('quitApp')], [isExited, isExited]);
    if (since) assert.equal(log.at(-1), `Exit: given up, since ${since} meanwhile.`);
  }
});

test('a save does not put another show into the file', async () => {
  const { show, playback } = services;
  await saveAsGala();
  const silent = later<void>();
  // Holds the opening halfway, with the old show being stopped and the new one not yet in place.
  playback.shutdown = () => silent.reply;
  const other = chosen('/shows/Other.tavl', OTHER);
  const opening = show.loadProjectFromPayload(other, { source: 'toolbar' });
  await otherWorkDone();
  // Given for the old show. When its turn comes the count of opened shows has moved on, so it is
  // refused instead of writing the new cues into Gala.tavl.
  const saving = show.saveProject();
  asked = [];
  silent.come();
  assert.deepEqual([await opening, await saving, names()], [true, false, 'Other']);
  assert.ok(!asked.includes('saveShow'));
  assert.ok(asked.includes('closeAnyFileDialog'), 'it would take the next GO');
});

test('no cue starts while a show is replaced or closed', async () => {
  const { show, playback } = services;
  await saveAsGala();
  const states: boolean[] = [];
  // Playback is stopped in the middle of each replacement or close, so this is where the flag has
  // to be set already.
  playback.shutdown = async () => void states.push(show.file.replacing);
  await show.newProject();
  states.push(show.file.replacing);

  answers.closeProject = async () => ({ ok: false, error: 'there is no other window' });
  const closing = show.requestMorvaneProjectClose('menu');
  await clock.move(1000);
  assert.equal(await closing, false);
  states.push(show.file.replacing);

  answers.confirmWindowClose = async () => ({ ok: true });
  show.answerCloseRequest(1);
  await clock.move(1000);
  states.push(show.file.replacing);
  // In pairs, during and after: a new show sets the flag and clears it, a refused close does the
  // same, and a confirmed close of the window leaves it set.
  assert.deepEqual(states, [true, false, true, false, true, true]);
});

test('a snapshot that was offered in vain stays until it is answered', async () => {
  const { show, workspaceWindow } = services;
  const candidate = { id: 'a1', projectPath: '', data: OTHER } as RecoveryCandidate;
  answers.getRecoveryCandidate = async (whose) => ({
    ok: true,
    candidate: whose === 'newest without a file' ? null : candidate,
  });
  /** What was done with snapshots, but for the questions whether there is one. */
  const after = async (road: () => unknown) => {
    asked = [];
    road();
    await clock.move(1000);
    return asked.filter((name) => /Recovery/.test(name) && name !== 'getRecoveryCandidate');
  };
  const { confirm } = workspaceWindow;
  // An offer that cannot be shown is no answer, so the two steps below must not discard the
  // snapshot.
  workspaceWindow.confirm = async () => {
    throw new Error('There is no dialog.');
  };
  assert.deepEqual(await after(() => show.startRecovery('started new')), []);
  assert.deepEqual(await after(saveAsGala), []);
  workspaceWindow.confirm = confirm;
  assert.deepEqual(await after(() => show.newProject()), ['discardRecoveryCandidate']);

  // The operator says yes, but this cannot be read. The snapshot is kept, since nothing was
  // recovered from it.
  candidate.data = '{"cues": [';
  says = [true];
  questions = [];
  assert.deepEqual(await after(() => show.startRecovery('started')), []);
  assert.deepEqual(questions, ['openRecovery']);

  // The operator has begun something meanwhile and keeps that.
  show.addCue('Hold');
  // Yes to the snapshot, no to giving up the cue just added, then no when the snapshot is offered
  // again. Only that last no discards it.
  says = [true, false, false];
  questions = [];
  assert.deepEqual(await after(() => show.startRecovery('started new')), [
    'discardRecoveryCandidate',
  ]);
  assert.deepEqual(questions, ['openRecovery', 'Open Project', 'openRecovery']);
});

test('the operator is told once each time that unsaved work stops being kept', async () => {
  let told = 0;
  services.log = (line) => {
    if (line.endsWith('There is no room.')) told += 1;
  };
  answers.getRecoveryCandidate = async () => ({ ok: true, candidate: null });
  services.show.startRecovery('started');
  const full = { ok: false, error: 'There is no room.' } as const;
  // The number is the total so far. The success in the middle adds nothing, but makes the next
  // failure news again.
  const replies = [
    [full, 1],
    [{ ok: true }, 1],
    [full, 2],
  ] as const;
  for (const [reply, times] of replies) {
    answers.writeRecoverySnapshot = async () => reply;
    services.show.addCue('Hold');
    await clock.move(20_000);
    assert.equal(told, times);
  }
});

test('unsaved work is written soon, however long somebody works without a pause', async () => {
  const { show } = services;
  // The bridge reads this variable at each request, so a new `later()` holds back the writes that
  // begin after it, while earlier ones keep theirs.
  let reply = later<{ ok: true }>();
  answers.writeRecoverySnapshot = () => reply.reply;
  answers.getRecoveryCandidate = async () => ({ ok: true, candidate: null });
  /** At which of the next seconds a snapshot was begun. */
  const begun = async (seconds: number) => {
    const at: number[] = [];
    for (let second = 1; second <= seconds; second += 1) {
      // Emptied for each second, so that a request found after the move belongs to that second.
      asked = [];
      await clock.move(1000);
      if (asked.includes('writeRecoverySnapshot')) at.push(second);
    }
    return at;
  };
  show.startRecovery('started');
  assert.deepEqual(await begun(1), []);
  // A further change does not start the wait anew. One second has passed already, so the write
  // falls into the next one.
  show.addCue('Hold');
  assert.deepEqual(await begun(1), [1], '2 s after the first change');

  show.addCue('Hold');
  assert.deepEqual(await begun(5), [], 'one at a time');
  reply.come({ ok: true });
  assert.deepEqual(await begun(5), [3], 'what came during a write follows it');

  const main = show.visible;
  show.addCueList();
  await begun(5);
  // This edit does not make the show unsaved, yet it has to bring a snapshot.
  show.edit({ unsaved: false }, (write) => write.visible(main));
  assert.deepEqual(await begun(5), [2], 'after a crash, this list is in sight');

  // The first list stands twice in a show, so this makes 3 MB, and the next snapshot waits 3 s
  // more.
  const [cue] = show.visible.cues;
  show.edit({ undo: 'Edit' }, (write) =>
    write.cue(cue ?? assert.fail(), { notes: 'x'.repeat(1_500_000) }),
  );
  await begun(2);
  show.addCue('Hold');
  assert.deepEqual(await begun(7), [6]);

  // A save waits for no snapshot, and nothing more is sent of the one on its way.
  reply = later();
  show.addCue('Hold');
  assert.deepEqual(await begun(7), [4]);
  await saveAsGala();
  reply.come({ ok: true });
  assert.deepEqual(await begun(60), []);

  // A show that is given up stops its snapshot, too, while the page still writes its cues out.
  show.addCue('Hold');
  const { now } = clock;
  let spent = 0;
  // Each look at the clock finds it 5 ms later, more than the 4 ms that `inSteps` allows, so work
  // done in steps pauses after every one of them.
  clock.now = () => {
    spent += 5;
    return now() + spent;
  };
  let leaving: Promise<boolean> | undefined;
  says = [true];
  // Gives the show up at the moment when its snapshot is due, so the two overlap.
  clock.after(2000, () => {
    leaving = show.newProject();
  });
  assert.deepEqual(await begun(60), []);
  assert.equal(await leaving, true);
});

test('a package is opened like any show, and says what it lacks', async () => {
  const { show, workspaceWindow } = services;
  const said: string[] = [];
  workspaceWindow.setTemporaryStatusMessage = (message) => {
    said.push(message);
    return () => {};
  };
  const media = { mediaCount: 3, missingMedia: [{ cueId: '', cueName: '', source: '' }] };
  answers.importMorvanePackage = async () => ({ ...imported(GALA, OTHER), ...media });

  await show.importMorvanePackageFromFileMenu();
  // Refused by the missing answer, the import changes nothing and shows no message; `splice` also
  // empties the list for the next one.
  assert.deepEqual([said.splice(0), names()], [[], 'Hold Cue 1']);
  says = [true];
  await show.importMorvanePackageFromFileMenu();
  assert.equal(said.splice(0).at(-1), 'Package imported • 3 media • 1 missing');
  assert.deepEqual([names(), show.file.path, show.file.saved], ['Other', GALA, true]);

  answers.importMorvanePackage = async () => imported(GALA, '{');
  await show.importMorvanePackageFromFileMenu();
  assert.equal(said.at(-1), 'Open failed');
});
