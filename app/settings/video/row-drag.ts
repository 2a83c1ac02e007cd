import type { VideoLayer } from '../../bridge/requests/video';
import { carryFrom, type Place } from '../../page/carry';
import { createDropMark } from '../../page/drop-mark';
import { reorderLayer } from './commands';
import type { MappingEditor } from './editor';
import { isSameLayer } from './mapping';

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
    const place: 'before' | 'after' = clientY < top + height / 2 ? 'before' : 'after';
    return { row: over, layer: found, place };
  }

  carryFrom(row, press, row.parentElement, () => {
    const mark = createDropMark();
    return {
      over: (place) => mark(getDrop(place)),
      end: () => mark(null),
      drop(place) {
        const drop = getDrop(place);
        if (drop) editor.run(reorderLayer(outputId, layer, drop.layer, drop.place));
      },
    };
  });
}
