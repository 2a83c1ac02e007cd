import { readDb } from '../../../morvane-core/sound/levels';
import type { Cue } from './cue';
import { getFadeFields } from './cue-fades';

export type AudioAction = NonNullable<NonNullable<Cue['startRules']>['audioAction']>;

/** What an Audio or Video cue does to sound when it starts: one thing at most. */
export function getAudioAction(cue: Cue): AudioAction {
  // Older shows have a switch for each.
  const { audioAction, duckAudioEnabled } = cue.startRules ?? {};
  const { fadeInEnabled, fadeOutEnabled } = getFadeFields(cue);
  if (audioAction) return audioAction;
  if (duckAudioEnabled) return 'duck-audio';
  if (fadeInEnabled) return 'fade-in';
  return fadeOutEnabled ? 'fade-out' : 'none';
}

export const USUAL_DUCK_DB = -12;

/** The level in dB to which an announcement lowers other sound; 0 leaves it as it is. */
export function getDuckLevelDb({ startRules }: Cue): number {
  const level = startRules?.duckLevelDb ?? startRules?.duckAmountDb;
  return Math.min(0, readDb(level) ?? USUAL_DUCK_DB);
}
