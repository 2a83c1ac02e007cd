/*
 * Holds at most one display-sleep blocker at a time: a setting other than false starts one, false
 * ends it, and the blocker kept between calls decides whether there is anything to do.
 */
import type { Wakefulness } from '../platform/keep-awake';

export interface SleepProtection {
  /** Keeps the display awake unless `enabled` is exactly false. */
  applySystemSleepProtection(enabled: unknown): void;
}

export function createSleepProtection(keepDisplayAwake: () => Wakefulness | null): SleepProtection {
  let blocker: Wakefulness | null = null;

  return {
    applySystemSleepProtection(enabled) {
      if (enabled !== false) {
        // A blocker that is null or no longer active is replaced, so after a failed start the next
        // call with the setting on tries again.
        if (blocker?.active) {
          console.log('[Tavolen] sleep blocker already active', blocker.id);
          return;
        }
        blocker = keepDisplayAwake();
        console.log('[Tavolen] sleep blocker started', {
          mode: 'prevent-display-sleep',
          id: blocker?.id ?? null,
          active: blocker?.active ?? false,
        });
        return;
      }
      if (blocker?.active) {
        blocker.end();
        console.log('[Tavolen] sleep blocker stopped', blocker.id);
      } else {
        console.log('[Tavolen] sleep blocker already inactive');
      }
      blocker = null;
      console.log('[Tavolen] System protection disabled');
    },
  };
}
