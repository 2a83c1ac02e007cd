import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { Listeners } from './listeners';
import { startCues } from './start-cues';

export interface ClockStartRules {
  /** From now on starts cues at their times of day. */
  follow(): void;
  /** Lets the rules of a new show start cues in this very second, also when older ones have. */
  reset(): void;
}

const LOOK_MS = 250;
/** A busy page looks late. A cue whose time lies further back than this isn't started any more. */
const LONGEST_DELAY_SECONDS = 2;
const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'] as const;

export function createClockStartRules(
  services: Needs<'clock' | 'playback'>,
  listeners: Listeners,
): ClockStartRules {
  /** The second that was looked at last, by the system's clock, which may be set back. */
  let lastSecond: number | null = null;
  /**
   * The date and time of day that started each cue last. When the clock is set back, they come once
   * more and start no cue a second time.
   */
  let startedAt = new WeakMap<Cue, string>();

  function startDue(second: number): void {
    const moment = new Date(second * 1000);
    const timeOfDay = [moment.getHours(), moment.getMinutes(), moment.getSeconds()]
      .map((part) => String(part).padStart(2, '0'))
      .join(':');
    const weekday = WEEKDAYS[moment.getDay()] ?? '';
    const at = `${moment.toDateString()} ${timeOfDay}`;
    const due = listeners.find({ timeOfDay, weekday }).filter((cue) => startedAt.get(cue) !== at);
    for (const cue of due) startedAt.set(cue, at);
    startCues(services, due);
  }

  function look(): void {
    const now = Math.floor(services.clock.date().getTime() / 1000);
    if (now === lastSecond) return;
    const isSetBack = lastSecond === null || lastSecond > now;
    const missed = isSetBack ? 0 : now - (lastSecond ?? now) - 1;
    lastSecond = now;
    for (let back = Math.min(missed, LONGEST_DELAY_SECONDS); back >= 0; back -= 1) {
      startDue(now - back);
    }
  }

  return {
    follow: () => void services.clock.every(LOOK_MS, look),
    reset() {
      lastSecond = null;
      startedAt = new WeakMap();
    },
  };
}
