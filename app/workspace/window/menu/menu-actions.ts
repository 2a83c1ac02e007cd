import { turnFromText } from '../../../page/text-field';
import { goByFocus, whoseNextKey } from '../../../page/typing/follow-keys';
import type { Needs } from '../../services';

type MenuNeeds = Needs<'bridge' | 'show' | 'cueList' | 'control'>;

/** These may ask about unsaved changes or running cues, and the next key is for that question. */
const LEAVING = ['new', 'open', 'import', 'closeProject', 'exit'];

/** Runs a menu entry by its name; does nothing for one that there isn't. */
export async function runMorvaneMenuAction(services: MenuNeeds, action: string): Promise<void> {
  const { bridge, show, cueList, control } = services;
  const actions: Record<string, () => unknown> = {
    new: () => show.newProject(),
    open: () => show.openProject(),
    save: () => show.saveProject(),
    saveAs: () => show.saveAs(),
    import: () => show.importMorvanePackageFromFileMenu(),
    export: () => show.exportMorvanePackageFromFileMenu(),
    closeProject: () => show.requestMorvaneProjectClose('menu-close-project'),
    settings() {
      control.emit('settings.opened', { source: 'menu' });
      return bridge.openSettings();
    },
    exit: () => show.requestMorvaneExit('menu-exit'),

    // As by its key, the browser goes back in a text. The page itself could only have it go back in
    // any text that was ever written here.
    undo: () => (whoseNextKey() === 'text' ? bridge.runMenuRole('undo') : show.undoCueEdit()),
    redo: () => (whoseNextKey() === 'text' ? bridge.runMenuRole('redo') : show.redoCueEdit()),
    cut: () => editText('cut') || show.cutSelectedCue(),
    copy: () => editText('copy') || show.copySelectedCue(),
    // The browser lets no page paste by itself.
    paste: () =>
      whoseNextKey() === 'command' ? show.pasteCueClipboard() : bridge.runMenuRole('paste'),
    delete: () => editText('delete') || show.deleteSelectedCue(),
    selectAll: () => editText('selectAll') || cueList.selectAllVisibleCues(),

    viewZoomIn: () => bridge.runMenuRole('morvane-role-zoom-in'),
    viewZoomOut: () => bridge.runMenuRole('morvane-role-zoom-out'),
    viewActualSize: () => bridge.runMenuRole('morvane-role-reset-zoom'),
    viewFullScreen: () => bridge.runMenuRole('morvane-role-toggle-fullscreen'),
  };
  if (!Object.hasOwn(actions, action)) return;
  if (LEAVING.includes(action)) turnFromText();
  await actions[action]?.();
  // Whoever has opened another show knows that their text has gone with the old one.
  goByFocus();
}

/** The browser's own command, while the operator types. False when no field has the focus. */
function editText(command: string): boolean {
  if (whoseNextKey() === 'command') return false;
  // Deprecated, and still the only way to these commands that keeps the field's own undo.
  document.execCommand(command);
  return true;
}
