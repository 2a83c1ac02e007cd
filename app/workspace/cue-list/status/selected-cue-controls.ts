import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { getRowColor } from '../table/row-view';

/** Lets the operator switch the selected cue off and on, and give it a colour. */
export function bindSelectedCueControls({ show, cueList }: Needs<'show' | 'cueList'>): void {
  const enabled = findElement('statusEnabledToggle', HTMLInputElement);
  const color = findElement('statusColorPicker', HTMLInputElement);

  /** Whom the open picker colours, wherever GO moves the selection meanwhile. */
  let picked: readonly Cue[] | null = null;

  const refresh = () => {
    const { current } = show.active.selection;
    enabled.disabled = !current;
    enabled.checked = current?.armed ?? false;
    if (picked) return;
    color.disabled = !current;
    color.value = getRowColor(current?.color ?? '');
  };

  const endPick = () => {
    picked = null;
    refresh();
  };

  enabled.addEventListener('change', () => {
    const { current } = show.active.selection;
    if (!current) return;
    show.edit({ undo: 'Toggle enabled' }, (write) =>
      write.cue(current, { armed: enabled.checked }),
    );
    cueList.selectCue(current);
  });

  color.addEventListener('click', () => {
    endPick();
    picked = show.active.selection.cues;
  });
  const paint = (isChosen: boolean) => {
    picked ??= show.active.selection.cues;
    const cues = picked.filter(show.homeOf);
    // Several cues take it once, when it is chosen, and one undo brings their own back.
    const isBulk = cues.length > 1;
    if (isBulk && !isChosen) return;
    show.edit({ undo: isBulk ? 'Bulk edit cue color' : undefined }, (write) => {
      for (const cue of cues) write.cue(cue, { color: color.value });
    });
  };
  color.addEventListener('input', () => paint(false));
  color.addEventListener('change', () => {
    paint(true);
    endPick();
  });
  color.addEventListener('blur', endPick);

  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'file')) refresh();
  });
  refresh();
}
