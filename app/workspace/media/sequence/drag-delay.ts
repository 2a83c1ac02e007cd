import { formatDuration } from '../../../morvane-core/time-text';
import type { Needs } from '../../services';
import { getCueDelayInSeconds } from '../../show-model';
import type { Block } from './layout';

/** A block on its way: the panel draws it here, whatever it draws meanwhile. */
export interface DelayDrag {
  /** Where the block stands while it is dragged, in seconds; null for others. */
  startOf(block: Block): number | null;
  begin(event: PointerEvent, block: Block, pixelsPerSecond: number): void;
  /** A click that only ends a drag means nothing. */
  readonly isOver: boolean;
}

/** Less is a click. */
const LEAST_PX = 2;

export function createDelayDrag(
  { show, editInProgress }: Needs<'show' | 'editInProgress'>,
  drawSoon: () => void,
): DelayDrag {
  let dragged: { block: Block; start: number } | null = null;
  let hasMoved = false;

  function store({ block: { child, baseStart }, start }: NonNullable<typeof dragged>): void {
    const delayIn = Math.max(0, start - baseStart);
    if (Math.abs(delayIn - getCueDelayInSeconds(child)) <= 0.0005 || !show.homeOf(child)) return;
    show.edit({ undo: 'Adjust Sequence Delay In' }, (write) =>
      write.cue(child, { preWait: formatDuration(delayIn) }),
    );
  }

  return {
    startOf: ({ child }) => (dragged && dragged.block.child === child ? dragged.start : null),
    get isOver() {
      return hasMoved;
    },
    begin(press, block, pixelsPerSecond) {
      if (press.button !== 0 || !(press.currentTarget instanceof HTMLElement)) return;
      const element = press.currentTarget;
      const endEdit = editInProgress.begin(() => {});
      const end = new AbortController();
      const own = { block, start: block.start };
      dragged = own;
      hasMoved = false;
      const move = ({ clientX, pointerId }: PointerEvent) => {
        const delta = clientX - press.clientX;
        if (pointerId !== press.pointerId) return;
        hasMoved ||= Math.abs(delta) > LEAST_PX;
        if (!hasMoved) return;
        own.start = Math.max(block.baseStart, block.start + delta / pixelsPerSecond);
        drawSoon();
      };
      const finish = () => {
        end.abort();
        dragged = null;
        if (hasMoved) store(own);
        endEdit();
        drawSoon();
      };
      element.setPointerCapture(press.pointerId);
      element.addEventListener('pointermove', move, { signal: end.signal });
      element.addEventListener('lostpointercapture', finish, { signal: end.signal });
    },
  };
}
