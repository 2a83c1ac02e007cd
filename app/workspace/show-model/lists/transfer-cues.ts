import type { Needs } from '../../services';
import type { CueTransfer } from '..';
import { copyCues } from '../cue/copy-cue';
import type { Cue } from '../cue/cue';
import { getCueSubtreeEntries } from '../groups/group-tree';
import { getNumbersOfCopies } from './numbering';
import { selectOnly } from './selection';

export function createCueTransfer(services: Needs<'show'>): CueTransfer {
  return {
    transferCues(source, destination, cues, operation) {
      const { show } = services;
      const entries = getTransferEntries(source.cues, cues);
      const areOpen = show.lists.includes(source) && show.lists.includes(destination);
      if (!areOpen || source === destination || entries.length === 0) return false;

      const arriving =
        operation === 'copy' ? copyCues(entries, getNumbersOfCopies(entries, show.lists)) : entries;
      const undo = operation === 'copy' ? 'Copy cues to cuelist' : 'Move cues to cuelist';
      show.edit({ undo, begunIn: source }, (write) => {
        write.selection(source, selectOnly(source.selection.current));
        write.rows(destination, [...destination.cues, ...arriving]);
        write.selection(destination, { ...selectOnly(arriving[0]), cues: arriving });
        write.visible(destination);
      });
      return true;
    },
  };
}

/** These cues and all that their groups hold, in the order of their rows. */
function getTransferEntries(rows: readonly Cue[], cues: readonly Cue[]): readonly Cue[] {
  const leaving = new Set(cues.flatMap((cue) => getCueSubtreeEntries(cue, rows)));
  return rows.filter((cue) => leaving.has(cue));
}
