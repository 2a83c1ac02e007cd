/*
 * Opens dialogs that nobody answers, lets something happen to them, and checks whether the first
 * one closed and how many are left. Time moves by hand, so both sides of the one-second limit for
 * a second click are met exactly.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../test/support/clock';
import { dialogPage as page } from '../../test/support/page-dialogs';
import type { Dialogs } from '../platform/dialogs';
import { createPageDialogs } from './page-dialogs';

test('there is one file dialog at a time, and none without its page', async () => {
  const clock = createHandClock();
  /** How many the operator sees, who answers none of them. */
  let shown = 0;
  // Ends only when its signal aborts, and then answers as if dismissed.
  const show = async <Answer>(dismissed: Answer, signal?: AbortSignal) => {
    shown += 1;
    await new Promise((dismiss) => signal?.addEventListener('abort', dismiss));
    shown -= 1;
    return dismissed;
  };
  const desktop: Dialogs = {
    showOpenDialog: ({ signal }) => show(null, signal),
    showSaveDialog: ({ signal }) => show(null, signal),
    showMessageBox: ({ signal, cancelId }) => show(cancelId, signal),
  };
  const browse = { title: 'Browse', choose: 'file' } as const;
  const box = { title: '', kind: 'question', message: '', buttons: ['OK'], defaultId: 0 } as const;
  const dialogs = createPageDialogs(desktop, clock);
  const other = { ...page, id: 2 };
  const again = () => dialogs.handlers.closeFileDialog(page, page.request, 'given again');

  // At 900 ms the same command is still a second click and leaves the dialog alone; at 1000 ms it
  // no longer is, so the dialog closes. The end of the page must come last, because its id stays
  // barred from then on.
  const cases: [
    what: string,
    ms: number,
    happen: () => unknown,
    isClosed: boolean,
    left: number,
  ][] = [
    ['a second click', 900, () => dialogs.showSaveDialog(page, browse), false, 1],
    ['a second click that asks before', 900, again, false, 1],
    ['the same command', 1000, () => dialogs.showSaveDialog(page, browse), true, 1],
    ['the same command, which asks before', 1000, again, true, 0],
    ['another page', 0, () => dialogs.showOpenDialog(other, browse), true, 1],
    ['a question', 0, () => dialogs.askAboutFile(page, { ...box, cancelId: 0 }), true, 1],
    ['the end of another page', 0, () => dialogs.pageGone({ ...other, id: 3 }), false, 1],
    ['another show', 0, () => dialogs.handlers.closeAnyFileDialog(page), true, 0],
    ['the end of its page', 0, () => dialogs.pageGone(page), true, 0],
  ];
  for (const [what, ms, happen, isClosed, left] of cases) {
    // Makes the dialog left by the case before old enough to be replaced; otherwise the next call
    // would count as its second click and open nothing.
    await clock.move(1000);
    let wasClosed = false;
    dialogs.showSaveDialog(page, browse).then(() => {
      wasClosed = true;
    });
    await clock.move(ms);
    happen();
    await clock.move(0);
    assert.deepEqual([wasClosed, shown], [isClosed, left], what);
  }
  // The page has gone, so the answer is null at once and no dialog appears.
  assert.equal(await dialogs.showSaveDialog(page, browse), null);
  assert.equal(shown, 0);
});
