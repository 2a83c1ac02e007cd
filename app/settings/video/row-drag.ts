import type { VideoLayer } from '../../bridge/requests/video';
import { reorderLayer } from './commands';
import type { MappingEditor } from './editor';

/** Changes the order of an output's layers by dragging their rows. */
export interface RowDrag {
  start(event: DragEvent, outputId: string, layer: VideoLayer): void;
  over(event: DragEvent, outputId: string): void;
  leave(event: DragEvent): void;
  drop(event: DragEvent, outputId: string, target: VideoLayer): void;
  end(event: DragEvent): void;
}

const MARKS = { before: 'drop-before', after: 'drop-after' } as const;

export function createRowDrag(editor: Pick<MappingEditor, 'run'>): RowDrag {
  /** The row that is being dragged; null for anything else that is dragged over the list. */
  let dragged: { outputId: string; layer: VideoLayer } | null = null;

  const rowOf = ({ currentTarget }: DragEvent) => currentTarget as HTMLElement;
  const unmark = (row: HTMLElement) => row.classList.remove(...Object.values(MARKS));

  function placeOf(event: DragEvent): keyof typeof MARKS {
    const { top, height } = rowOf(event).getBoundingClientRect();
    return event.clientY < top + height / 2 ? 'before' : 'after';
  }

  return {
    start(event, outputId, layer) {
      dragged = { outputId, layer };
      rowOf(event).classList.add('dragging-row');
      event.dataTransfer?.setData('text/plain', JSON.stringify({ outputId, ...layer }));
      if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move';
    },
    over(event, outputId) {
      if (dragged?.outputId !== outputId) return;
      event.preventDefault();
      unmark(rowOf(event));
      rowOf(event).classList.add(MARKS[placeOf(event)]);
    },
    leave: (event) => unmark(rowOf(event)),
    drop(event, outputId, target) {
      unmark(rowOf(event));
      if (dragged?.outputId !== outputId) return;
      event.preventDefault();
      editor.run(reorderLayer(outputId, dragged.layer, target, placeOf(event)));
    },
    end(event) {
      dragged = null;
      rowOf(event).classList.remove('dragging-row');
    },
  };
}
