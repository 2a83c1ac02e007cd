/**
 * Whether a voice sounds. Pauses, resumes and seeks come in any order, also while earlier ones are
 * still being carried out, so nobody else decides this.
 */
export interface VoiceState extends Wishes {
  /** What follows for the engine: it plays the voice. */
  readonly plays: boolean;
}

interface Wishes {
  /** Playback has let the voice sound; a paused one waits for its resume all the same. */
  readonly begun: boolean;
  readonly paused: boolean;
  /** The voice is on its way to another place, whose sound isn't there yet. */
  readonly sought: boolean;
}

export const WAITING: VoiceState = { begun: false, paused: false, sought: false, plays: false };

export function change(before: VoiceState, wishes: Partial<Wishes>): VoiceState {
  const now = { ...before, ...wishes };
  // What sounds goes on until its new place is there; what is silent waits for that.
  const plays = now.begun && !now.paused && (before.plays || !now.sought);
  return { ...now, plays };
}
