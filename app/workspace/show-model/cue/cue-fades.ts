import type { Cue } from './cue';

/** Seconds; 0 is no fade. */
export interface CueFadeSettings {
  fadeIn: number;
  fadeOut: number;
  /** The fade-out when the operator stops the cue. */
  stopFade: number;
}

/** The cue's fades. What its start rules say of them counts before its own fields. */
export function getCueFadeSettings(cue: Cue, defaultStopFade: number): CueFadeSettings {
  const rules = cue.startRules;
  const of = (isOn: boolean | undefined, time: string | undefined, otherwise = 0) =>
    isOn ? secondsOf(time, otherwise) : 0;
  return {
    fadeIn: of(rules?.fadeInEnabled ?? cue.fadeInEnabled, rules?.fadeInTime ?? cue.fadeInTime),
    fadeOut: of(rules?.fadeOutEnabled ?? cue.fadeOutEnabled, rules?.fadeOutTime ?? cue.fadeOutTime),
    stopFade: of(
      rules?.stopFadeEnabled ?? cue.stopFadeEnabled ?? true,
      rules?.stopFadeTime ?? cue.stopFadeTime,
      defaultStopFade,
    ),
  };
}

function secondsOf(text: string | undefined, otherwise: number): number {
  const seconds = text?.trim() ? Number(text) : otherwise;
  return Number.isFinite(seconds) ? Math.max(0, seconds) : otherwise;
}
