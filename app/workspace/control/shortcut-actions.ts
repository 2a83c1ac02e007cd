import type { ShortcutAction } from '../../morvane-core/control/shortcuts';
import type { Needs } from '../services';

/** Does what a key or a MIDI control stands for. Resolves when Stop All has been answered. */
export async function dispatchShortcutAction(
  { show, playback, cueList }: Needs<'show' | 'playback' | 'cueList'>,
  action: ShortcutAction,
): Promise<void> {
  const { current } = show.visible.selection;
  const active = current && playback.getActiveCue(current);
  const run: Record<ShortcutAction, () => unknown> = {
    go: () => playback.go(),
    pause: () => playback.pauseOrResume(),
    stop: () =>
      active &&
      playback.stopActiveCue(active, { applyStopFade: true, reason: 'shortcut-stop-current' }),
    stopAll: () => playback.stopAll(),
    nextCue: () => cueList.selectVisibleCueByOffset(1),
    previousCue: () => cueList.selectVisibleCueByOffset(-1),
    undo: () => show.undoCueEdit(),
    redo: () => show.redoCueEdit(),
  };
  await run[action]();
}
