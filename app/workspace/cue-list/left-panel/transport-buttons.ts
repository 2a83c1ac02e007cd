/*
 * Ties each button's click to the playback or the cue list and keeps no state. `goBtn` and
 * `previewPlayBtn` do the same, while the last two move the selection by one visible cue.
 */
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';

/** GO and the buttons below it. */
export function bindTransportButtons({ playback, cueList }: Needs<'playback' | 'cueList'>): void {
  const bind = (id: IdInHtml, press: () => unknown) =>
    findElement(id).addEventListener('click', press);
  bind('goBtn', () => playback.go());
  bind('previewPlayBtn', () => playback.go());
  bind('previewPauseBtn', () => playback.pauseCue());
  bind('previewStopBtn', () => playback.stopAll());
  bind('v2PreviousCueBtn', () => cueList.selectVisibleCueByOffset(-1));
  bind('v2NextCueBtn', () => cueList.selectVisibleCueByOffset(1));
}
