import type { Cue, CueFields } from './cue';

/**
 * The durations of a list's groups that are no longer right, innermost first. `edit` calls it for
 * each list that changed, so it takes one pass.
 */
export function updateAllGroupDurations(_cues: readonly Cue[]): ReadonlyMap<Cue, CueFields> {
  return new Map();
}
