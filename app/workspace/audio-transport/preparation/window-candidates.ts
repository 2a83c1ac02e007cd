import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import {
  type Cue,
  getGoCue,
  getNextFollowCue,
  isMediaCue,
  playableCuesFrom,
} from '../../show-model';

export const MORVANE_NATIVE_PREPARATION_ACTIVE_WINDOW = 2;

/**
 * The cues with sound that start next: first those that follow running ones by themselves, then
 * those from the selected one on, where the operator presses GO.
 */
export function collectNativeAudioPreparationCandidates({
  show,
  playback,
  media,
}: Needs<'show' | 'playback' | 'media'>): Cue[] {
  const { cues } = show.active;
  const following = playback.activeCues().map((active) => followerOf(active, { show, playback }));
  const next = getGoCue(show.active);
  const ahead = playableCuesFrom(cues, next ? cues.indexOf(next) : 0);
  const candidates = new Set<Cue>();
  for (const cue of [...following, ...ahead]) {
    if (candidates.size === MORVANE_NATIVE_PREPARATION_ACTIVE_WINDOW) break;
    if (!cue || !isMediaCue(cue)) continue;
    if (media.getCueAudioSrc(cue) !== null) candidates.add(cue);
  }
  return [...candidates];
}

function followerOf(active: ActiveCue, { show, playback }: Needs<'show' | 'playback'>): Cue | null {
  const next = active.isGroup ? playback.getPlaylistWindow(active).next : null;
  if (next || !active.cue.autoFollow || active.parent) return next;
  const list = show.homeOf(active.cue);
  return list ? getNextFollowCue(active.cue, list.cues) : null;
}
