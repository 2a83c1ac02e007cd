import type { FadeFields } from '../../../morvane-core/control/start-rules';
import type { Cue } from './cue';

/** Seconds; 0 is no fade. */
export interface CueFadeSettings {
  fadeIn: number;
  fadeOut: number;
  /** The fade-out when the operator stops the cue. */
  stopFade: number;
}

/**
 * The cue's fades as they are stored: in its start rules, or, where these leave one open, in fields
 * of its own, which are older.
 */
export function getFadeFields(cue: Cue): FadeFields {
  const of = <Name extends keyof FadeFields>(name: Name) => cue.startRules?.[name] ?? cue[name];
  return {
    fadeInEnabled: of('fadeInEnabled'),
    fadeInTime: of('fadeInTime'),
    fadeOutEnabled: of('fadeOutEnabled'),
    fadeOutTime: of('fadeOutTime'),
    stopFadeEnabled: of('stopFadeEnabled'),
    stopFadeTime: of('stopFadeTime'),
  };
}

/** The cue's fades as they are heard. */
export function getCueFadeSettings(cue: Cue, defaultStopFade: number): CueFadeSettings {
  const fades = getFadeFields(cue);
  const { stopFadeEnabled = true } = fades;
  return {
    fadeIn: fades.fadeInEnabled ? secondsOf(fades.fadeInTime, 0) : 0,
    fadeOut: fades.fadeOutEnabled ? secondsOf(fades.fadeOutTime, 0) : 0,
    stopFade: stopFadeEnabled ? secondsOf(fades.stopFadeTime, defaultStopFade) : 0,
  };
}

function secondsOf(text: string | undefined, otherwise: number): number {
  const seconds = text?.trim() ? Number(text) : otherwise;
  return Number.isFinite(seconds) ? Math.max(0, seconds) : otherwise;
}
