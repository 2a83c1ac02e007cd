import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';

/** Names the open show and its visible list at the top. */
export function updateProjectWindowTitle({
  show,
  workspaceWindow,
}: Needs<'show' | 'workspaceWindow'>): void {
  const list = show.active.name || 'Main Cue List';
  const mode = workspaceWindow.canEditWorkspace() ? '' : ' [SHOW]';
  findElement('projectTitle').textContent = `Tavolen - ${show.file.name} - ${list}${mode}`;
}

export function showProjectTitle(services: Needs<'show' | 'workspaceWindow'>): void {
  services.show.onChange((changes) => {
    if (changes.some(({ what }) => what === 'file' || what === 'lists')) {
      updateProjectWindowTitle(services);
    }
  });
  updateProjectWindowTitle(services);
  // The desktop's own title bar, right above ours, doesn't repeat all that.
  void PageBridge.setWindowTitle('Tavolen');
}
