import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';

/** Names the open show and its visible list at the top, and says when Show mode is on. */
export function showProjectTitle({
  bridge,
  show,
  workspaceWindow,
}: Needs<'bridge' | 'show' | 'workspaceWindow'>): void {
  const title = findElement('projectTitle');

  function updateProjectWindowTitle(): void {
    const list = show.visible.name || 'Main Cue List';
    const mode = workspaceWindow.canEditWorkspace() ? '' : ' [SHOW]';
    title.textContent = `Tavolen - ${show.file.name} - ${list}${mode}`;
  }

  show.onChange((changes) => {
    if (changes.some(({ what }) => what === 'file' || what === 'lists')) updateProjectWindowTitle();
  });
  workspaceWindow.onModeChange(updateProjectWindowTitle);
  updateProjectWindowTitle();
  // The desktop's own title bar, right above ours, doesn't repeat all that.
  void bridge.setWindowTitle('Tavolen');
}
