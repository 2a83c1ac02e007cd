import type { Needs } from '../services';

/**
 * Whether what comes from outside may act, and the time that the page keeps. "Armed" is a mark that
 * scripts can set and read; nothing else goes by it.
 */
export function createControlAuthority({ control }: Needs<'control'>) {
  let isArmed = false;
  return {
    externalTriggerAllowed: (source?: string) => control.externalTriggerAllowed(source),
    setArmed(armed: unknown): boolean {
      isArmed = Boolean(armed);
      return isArmed;
    },
    isArmed: () => isArmed,
    /** Seconds. */
    getTimecode: () => control.getControlTimecode(),
  };
}
