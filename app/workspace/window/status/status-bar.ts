import { APP_VERSION } from '../../../morvane-core/app-version';
import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import { getGroupPlaybackMode, isGroupCue } from '../../show-model';

/** Shows how much the whole show holds, and how much of it runs. */
export function showStatusCounts({ show, playback, clock }: Needs<'show' | 'playback' | 'clock'>) {
  const write = (id: IdInHtml, count: number) => {
    findElement(id).textContent = String(count);
  };
  const countCues = oncePerFrame(clock, () => {
    const cues = show.lists.flatMap((list) => list.cues);
    const groups = cues.filter(isGroupCue);
    const playlists = groups.filter((group) => getGroupPlaybackMode(group) === 'Playlist');
    write('statusCueCount', cues.length);
    write('statusGroupCount', groups.length);
    write('statusPlaylistCount', playlists.length);
  });
  const countRunning = oncePerFrame(clock, () => {
    write('statusRunningCount', playback.activeCues().length);
  });
  show.onChange((changes) => {
    if (changes.some(({ what }) => ['rows', 'cue', 'lists'].includes(what))) countCues();
  });
  playback.onChange(countRunning);
  countCues();
}

export function showVersion(): void {
  findElement('statusVersion').textContent = `v${APP_VERSION}`;
}
