import type { Needs } from '../services';

/** Whether what comes from outside may act, and the time that the control timecode shows. */
export interface ControlAuthority {
  externalTriggerAllowed(source?: string): boolean;
  setArmed(armed: unknown): boolean;
  isArmed(): boolean;
  /** Seconds. */
  getTimecode(): number;
}

export function createControlAuthority(
  services: Needs<'settings'>,
  getTimecode: () => number,
): ControlAuthority {
  let isArmed = false;
  return {
    externalTriggerAllowed(source = 'external') {
      const { flags } = services.settings;
      if (!flags.externalTriggersEnabled) return false;
      if (source === 'osc') return flags.oscControlEnabled && flags.oscReceiveEnabled;
      if (source === 'midi') return flags.midiControlEnabled;
      if (source === 'timecode') return flags.timecodeEnabled;
      return source === 'remote' ? flags.remoteControlEnabled : true;
    },
    setArmed(armed) {
      isArmed = Boolean(armed);
      return isArmed;
    },
    isArmed: () => isArmed,
    getTimecode,
  };
}
