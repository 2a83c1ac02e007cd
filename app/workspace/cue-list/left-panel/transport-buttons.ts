import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import { getGoCue } from '../../show-model';

/** GO and the buttons below it. */
export function bindTransportButtons(services: Needs<'show' | 'playback' | 'cueList' | 'log'>) {
  const { show, playback, cueList, log } = services;
  const play = () => {
    const { current } = show.visible.selection;
    if (current) playback.playCue(current, { triggerSource: 'manual' });
  };
  const bind = (id: IdInHtml, press: () => unknown) =>
    findElement(id).addEventListener('click', press);
  bind('goBtn', () => {
    if (!cueList.isGoButtonAvailable()) {
      return log('GO pressed but no triggerable cue is available');
    }
    const next = getGoCue(show.visible);
    if (next && next !== show.visible.selection.current) cueList.selectCue(next);
    play();
  });
  bind('previewPlayBtn', play);
  bind('previewPauseBtn', () => playback.pauseCue());
  bind('previewStopBtn', () => playback.stopAll());
  bind('v2PreviousCueBtn', () => cueList.selectVisibleCueByOffset(-1));
  bind('v2NextCueBtn', () => cueList.selectVisibleCueByOffset(1));
}
