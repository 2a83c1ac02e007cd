import type { DialogPage } from '../../bridge/operations';
import type { PageDialogs } from '../page-dialogs';
import { isTaken } from './look-at';

const REPLACE = 1;

/**
 * Answers the `path` that a chosen one becomes with its extension; null when a file stands there and
 * the operator keeps it. The save dialog has asked about the chosen path alone. Throws when the drive
 * does not answer.
 */
export async function completedPath(
  from: DialogPage,
  dialogs: Pick<PageDialogs, 'askAboutFile'>,
  chosen: string,
  path: string,
): Promise<string | null> {
  const needsQuestion = (await isTaken(path)) && path !== chosen;
  if (!needsQuestion) return path;
  const answer = await dialogs.askAboutFile(from, {
    kind: 'warning',
    title: 'Replace File',
    message: 'A file of this name already exists. Replace it?',
    detail: path,
    buttons: ['Cancel', 'Replace'],
    defaultId: 0,
    cancelId: 0,
  });
  return answer === REPLACE ? path : null;
}
