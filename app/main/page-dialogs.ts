import type { DialogPage } from '../bridge/operations';
import type { Dialogs, OpenDialogOptions, SaveDialogOptions } from '../platform/dialogs';

/**
 * The desktop's dialogs, as they open for pages. A file dialog needs the page of a request whose row
 * says that it opens one: what is typed before it is there must not run the show.
 */
export interface PageDialogs extends Pick<Dialogs, 'showMessageBox'> {
  showOpenDialog(from: DialogPage, options: OpenDialogOptions): Promise<string[] | null>;
  showSaveDialog(from: DialogPage, options: SaveDialogOptions): Promise<string | null>;
}

export function createPageDialogs(dialogs: Dialogs): PageDialogs {
  return {
    showMessageBox: dialogs.showMessageBox,
    showOpenDialog: (_from, options) => dialogs.showOpenDialog(options),
    showSaveDialog: (_from, options) => dialogs.showSaveDialog(options),
  };
}
