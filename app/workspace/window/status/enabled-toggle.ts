import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';

/** Lets the operator switch the selected cue off and on. */
export function bindEnabledToggle({ show, cueList }: Needs<'show' | 'cueList'>): void {
  const enabled = findElement('statusEnabledToggle', HTMLInputElement);

  const refresh = () => {
    const { current } = show.active.selection;
    enabled.disabled = !current;
    enabled.checked = current?.armed ?? false;
  };

  enabled.addEventListener('change', () => {
    const { current } = show.active.selection;
    if (!current) return;
    show.edit({ undo: 'Toggle enabled' }, (write) =>
      write.cue(current, { armed: enabled.checked }),
    );
    cueList.selectCue(current);
  });

  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'file')) refresh();
  });
  refresh();
}
