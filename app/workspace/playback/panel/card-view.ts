import { formatDuration } from '../../../morvane-core/time-text';
import type { ActiveCue } from '../run/active-cue';
import {
  getLifecycleTimes,
  getPreRollTimes,
  type Moment,
  usesDelayPreRollDisplay,
} from '../run/display-clock';
import { getLengths } from '../run/lengths';

/** What a card shows and changes all the time. */
export interface CardView {
  /** Percent of the bar. */
  fill: number;
  /** What `current` is, when it isn't what has passed. */
  label: string;
  current: string;
  total: string;
}

export function getCardView(run: ActiveCue, moment: Moment): CardView {
  const remaining = getDelayInLeft(run, moment.now);
  if (remaining !== null) {
    return {
      fill: percent(remaining, getLengths(run).delayIn),
      label: 'Delay In ',
      current: formatDuration(Math.ceil(remaining)),
      total: 'Waiting',
    };
  }
  const getTimes = usesDelayPreRollDisplay(run) ? getPreRollTimes : getLifecycleTimes;
  const { elapsed, total, left } = getTimes(run, moment);
  // A fade goes towards its end, everything else away from its beginning.
  const filled = run.cue.type === 'Fade' ? total - elapsed : elapsed;
  return {
    fill: percent(filled, total),
    label: '',
    current: formatTime(elapsed),
    total: `-${formatTime(left)}`,
  };
}

/** What is left of a Delay In that is counted down; null when none is. */
export function getDelayInLeft(run: ActiveCue, now: number): number | null {
  if (run.phase !== 'delay-in' || !usesDelayPreRollDisplay(run)) return null;
  const elapsed = (now - run.lifecycleStartTime) / 1000;
  return Math.max(0, getLengths(run).delayIn - elapsed);
}

/** Only seconds that have passed whole count. */
export function formatTime(seconds: number): string {
  return formatDuration(Math.floor(seconds));
}

function percent(part: number, whole: number): number {
  return Math.min(100, Math.max(0, (part / Math.max(0.01, whole)) * 100));
}
