import type { Clock } from '../../../morvane-core/clock';
import type { MidiInputMessage } from '../../../morvane-core/control/shortcuts';

const BOUNCE_MS = 120;

/**
 * Returns a function that tells whether a message repeats one that has just acted: a pad that
 * bounces counts as pressed once.
 */
export function createBounceGuard(clock: Clock): (message: MidiInputMessage) => boolean {
  const lastActed = new Map<string, number>();
  return ({ deviceId, type, channel, number }) => {
    const control = [deviceId, type, channel, number].join('|');
    const now = clock.now();
    if (now - (lastActed.get(control) ?? Number.NEGATIVE_INFINITY) < BOUNCE_MS) return true;
    lastActed.set(control, now);
    return false;
  };
}
