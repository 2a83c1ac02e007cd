import { formatDuration } from '../../../morvane-core/time-text';
import { followDrag, type PointerDrag, SLIP_PX } from '../../../page/pointer-drag';
import type { Needs } from '../../services';
import { getCueDelayInSeconds } from '../../show-model';
import type { Block } from './layout';

/**
 * A block that is being dragged, which changes the Delay In of its cue. The panel draws it where it
 * is dragged.
 */
export interface DelayDrag {
  /** Where the block stands while it is dragged, in seconds; null for others. */
  startOf(block: Block): number | null;
  begin(event: PointerEvent, block: Block, pixelsPerSecond: number): void;
  /** The click that comes now only ends a drag, and selects nothing. */
  readonly isOver: boolean;
}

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
      const endEdit = editInProgress.hold();
      const own = { block, start: block.start };
      dragged = own;
      hasMoved = false;
      const drag: PointerDrag = {
        move({ clientX }) {
          hasMoved = true;
          const delta = clientX - press.clientX;
          own.start = Math.max(block.baseStart, block.start + delta / pixelsPerSecond);
          drawSoon();
        },
        end() {
          dragged = null;
          if (hasMoved) store(own);
          endEdit();
          drawSoon();
        },
      };
      // A click selects the cue, and GO plays it.
      followDrag(press.currentTarget, press, 'sideways', drag, SLIP_PX);
    },
  };
}
