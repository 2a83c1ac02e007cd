import type { VideoLayer } from '../../bridge/requests/video';
import { carryFrom, type Place } from '../../page/carry';
import { reorderLayer } from './commands';
import type { MappingEditor } from './editor';
import { isSameLayer } from './mapping';

const MARKS = { before: 'drop-before', after: 'drop-after' } as const;

/** Changes the order of an output's layers by dragging the row that was pressed. */
export function dragLayer(
  editor: Pick<MappingEditor, 'run' | 'mapping'>,
  press: PointerEvent,
  outputId: string,
  layer: VideoLayer,
): void {
  const row = press.currentTarget;
  if (!(row instanceof HTMLElement) || !row.parentElement) return;

  /** The row under the pointer, if it stands for another layer of the same output. */
  function getDrop({ target, clientY }: Place) {
    const over = target instanceof Element ? target.closest<HTMLElement>('.layer-row') : null;
    // Layers of two outputs can have the same id.
    if (over?.dataset.of !== outputId) return null;
    const { type, item } = over.dataset;
    const output = editor.mapping.outputs.find(({ id }) => id === outputId);
    const found = output?.layers.find((one) => one.type === type && one.id === item);
    if (!found || isSameLayer(found, layer)) return null;
    const { top, height } = over.getBoundingClientRect();
    const place: keyof typeof MARKS = clientY < top + height / 2 ? 'before' : 'after';
    return { over, layer: found, place };
  }

  carryFrom(row, press, row.parentElement, () => {
    let marked: HTMLElement | undefined;
    const unmark = () => marked?.classList.remove(...Object.values(MARKS));
    row.classList.add('dragging-row');
    return {
      over(place) {
        unmark();
        const drop = getDrop(place);
        marked = drop?.over;
        if (drop) drop.over.classList.add(MARKS[drop.place]);
      },
      end() {
        unmark();
        row.classList.remove('dragging-row');
      },
      drop(place) {
        const drop = getDrop(place);
        if (drop) editor.run(reorderLayer(outputId, layer, drop.layer, drop.place));
      },
    };
  });
}
