/*
 * Answers from the current settings whether a source outside may act, and keeps the armed mark in
 * a closure beside it. The settings are read at each question, so a change counts from the next
 * one on. The mark has no influence on that answer.
 */
import { midiProfiles } from '../../morvane-core/settings/midi-profiles';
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
      const { osc, midi, timecode, remote, externalTriggers } = services.settings.document.control;
      if (!externalTriggers.enabled) return false;
      if (source === 'osc') return osc.enabled && osc.receive;
      // One profile that is both enabled and receiving is enough.
      if (source === 'midi') return midiProfiles(midi).some((one) => one.enabled && one.receive);
      if (source === 'timecode') return timecode.enabled;
      // Other names, among them the default `external`, depend on the general switch alone.
      return source === 'remote' ? remote.enabled : true;
    },
    setArmed(armed) {
      isArmed = Boolean(armed);
      return isArmed;
    },
    isArmed: () => isArmed,
    getTimecode,
  };
}
