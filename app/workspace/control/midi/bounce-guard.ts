import type { Clock } from '../../../morvane-core/clock';
import { controlKeyOf } from '../../../morvane-core/control/read-control';
import type { MidiInputMessage } from '../../../morvane-core/control/shortcuts';

const BOUNCE_MS = 120;

/**
 * Returns a function that tells whether a message repeats one that has just acted: a pad that
 * bounces counts as pressed once.
 */
export function createBounceGuard(clock: Clock): (message: MidiInputMessage) => boolean {
  const lastActed = new Map<string, number>();
  return (message) => {
    const control = controlKeyOf(message);
    const now = clock.now();
    if (now - (lastActed.get(control) ?? Number.NEGATIVE_INFINITY) < BOUNCE_MS) return true;
    lastActed.set(control, now);
    return false;
  };
}
