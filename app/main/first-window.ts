import type { Clock } from '../morvane-core/clock';
import { within } from '../morvane-core/within';
import type { Dialogs } from '../platform/dialogs';
import { type ProjectOpener, tellWhyNotOpened } from './windows/open-project';
import type { Windows } from './windows/windows';

/** Then the start window comes, too: the operator can open another show while a drive is silent. */
const LONGEST_WAIT_MS = 3000;

/** Opens the show that was asked for, else the start window. Resolves when there is a window. */
export async function openFirstWindow(
  show: string,
  {
    clock,
    windows,
    opener,
    dialogs,
  }: {
    clock: Pick<Clock, 'after'>;
    windows: Pick<Windows, 'createStartWindow' | 'onPageGone'>;
    opener: Pick<ProjectOpener, 'openMorvaneProjectFromShell'>;
    dialogs: Pick<Dialogs, 'showMessageBox'>;
  },
): Promise<void> {
  if (!show) return windows.createStartWindow();
  const opening = opener.openMorvaneProjectFromShell(show, 'file-association-startup');
  const opened = await within(clock, LONGEST_WAIT_MS, opening);
  if (!opened?.ok) await windows.createStartWindow();
  opening.then((opened) => opened.ok || tellWhyNotOpened({ dialogs, windows }, opened));
}
