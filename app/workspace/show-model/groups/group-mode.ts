import { withPlainDigits } from '../../../morvane-core/time-text';
import type { Cue } from '../cue/cue';
import { isGroupCue } from '../cue/cue-types';

/** The fields of a group that say how it plays, in any form that a show may bring. */
type GroupFields = {
  readonly [Field in
    | 'groupPlaybackMode'
    | 'playlistMode'
    | 'groupLoopEnabled'
    | 'groupLoopCount'
    | 'groupLoopMode']?: unknown;
};

export type GroupPlaybackMode = NonNullable<Cue['groupPlaybackMode']>;

export function getGroupPlaybackMode(cue: GroupFields): GroupPlaybackMode {
  const mode = lowerCase(cue.groupPlaybackMode);
  if (mode === 'playlist') return 'Playlist';
  if (mode === 'random') return 'Random';
  if (mode === 'all') return 'All';
  const isPlaylist =
    cue.playlistMode === 'Yes' ||
    cue.playlistMode === true ||
    lowerCase(cue.playlistMode) === 'playlist';
  return isPlaylist ? 'Playlist' : 'All';
}

export function groupLoopIsOn(cue: GroupFields): boolean {
  if (cue.groupLoopEnabled === true || cue.groupLoopEnabled === 'On') return true;
  return cue.groupLoopMode === 'Count' || cue.groupLoopMode === 'Infinite';
}

/** How often the group plays; 0 is without end. */
export function getGroupLoopCount(cue: GroupFields): number {
  if (!groupLoopIsOn(cue)) return 1;
  if (cue.groupLoopMode === 'Infinite') return 0;
  return wholeCount(Number(cue.groupLoopCount));
}

/** A group's mode and loop as they are stored; nothing for other cues. */
export function normalizeGroupBehaviorPersistence(cue: GroupFields & Pick<Cue, 'type'>) {
  if (!isGroupCue(cue)) return {};
  const groupPlaybackMode = getGroupPlaybackMode(cue);
  const groupLoopEnabled = groupLoopIsOn(cue);
  const groupLoopCount = getGroupLoopCount(cue);
  const loopMode = groupLoopCount === 0 ? 'Infinite' : 'Count';
  return {
    groupPlaybackMode,
    playlistMode: groupPlaybackMode === 'Playlist' ? 'Yes' : 'No',
    groupLoopEnabled,
    groupLoopCount,
    groupLoopMode: groupLoopEnabled ? loopMode : 'Off',
  } as const;
}

/** A loop count as the inspector shows it. */
export function displayLoopCountValue(count: number): string {
  return count === 0 ? '∞' : String(Math.max(1, Math.floor(count)));
}

/** The loop count that was typed, 0 for one without end; undefined for what is none. */
export function parseLoopCountInput(text: string): number | undefined {
  const typed = withPlainDigits(text).trim();
  if (/^(∞|infinity)$/i.test(typed)) return 0;
  const count = Number(typed);
  return Number.isFinite(count) ? wholeCount(count) : undefined;
}

function wholeCount(count: number): number {
  return Number.isFinite(count) ? Math.max(0, Math.floor(count)) : 0;
}

function lowerCase(value: unknown): string {
  return typeof value === 'string' ? value.trim().toLowerCase() : '';
}
