import {
  asPlayed,
  type Cue,
  getCueDelayInSeconds,
  getCueDelayOutSeconds,
  getCueTypeRecord,
  getDurationSeconds,
  type PlayedCue,
} from '../../show-model';
import type { ActiveCue } from './active-cue';

/** How long the parts of a run take, in seconds. */
export interface Lengths {
  delayIn: number;
  /** Between the delays; 0 when nobody knows. */
  media: number;
  delayOut: number;
}

const SECONDS_A_WORD = 0.35;
const SHORTEST_SPEECH = 3;

/**
 * What has begun goes on as it began, whatever the operator writes into the cue meanwhile. All that is
 * still to come goes by the cue.
 */
export function getLengths(run: PlayedCue & Pick<ActiveCue, 'begunLengths'>): Lengths {
  return {
    delayIn: getCueDelayInSeconds(run.cue),
    media: getMediaLength(asPlayed(run)),
    delayOut: getCueDelayOutSeconds(run.cue),
    ...run.begunLengths,
  };
}

/** This part of the run begins, so its length stays. */
export function keepLength(
  run: PlayedCue & { begunLengths: Partial<Lengths> },
  part: keyof Lengths,
): void {
  // A file is as long as it is, also when that is known only later, and a group as what it holds.
  if (part === 'media' && ['media', 'children'].includes(getCueTypeRecord(run.cue).length)) return;
  run.begunLengths = { ...run.begunLengths, [part]: getLengths(run)[part] };
}

function getMediaLength(cue: Cue): number {
  const seconds = getDurationSeconds(cue);
  if (seconds > 0 || getCueTypeRecord(cue).length !== 'words') return seconds;
  const words = (cue.text || cue.name).match(/\S+/g) ?? [];
  return Math.max(SHORTEST_SPEECH, Math.round(words.length * SECONDS_A_WORD));
}
