import { createSignal } from '../../../morvane-core/signal';
import type { Cue } from './cue';

/** What changes while a cue runs. It is no edit, never stored, and goes with the cue. */

export type CueRuntimeState = 'READY' | 'PREPARING' | 'PLAYING' | 'STOPPING' | 'ERROR';

/** What lowers a running cue. All are linear gains, 1 when nothing is lowered. */
export interface RuntimeGains {
  /** The gain of the fade in, fade out or stop fade. */
  transportFade: number;
  duck: number;
  envelope: number;
  /** The run of the Fade cue that moves the cue's level just now. */
  fadedBy: number | null;
}

const states = new WeakMap<Cue, { state: CueRuntimeState; message: string }>();
const gains = new WeakMap<Cue, RuntimeGains>();
const changed = createSignal<[cue: Cue]>();

export function getCueRuntimeState(cue: Cue): CueRuntimeState {
  return states.get(cue)?.state ?? 'READY';
}

/** Why the cue is in its state, for the operator. */
export function getCueRuntimeMessage(cue: Cue): string {
  return states.get(cue)?.message ?? '';
}

export function setCueRuntimeState(cue: Cue, state: CueRuntimeState, message = ''): void {
  if (state === 'READY') states.delete(cue);
  else states.set(cue, { state, message });
  changed.emit(cue);
}

/** Calls whenever a cue's state was set. Returns the end of it. */
export const onCueRuntimeState = changed.on;

/** The cue's own gains while it runs, to be read and written in place. */
export function runtimeGains(cue: Cue): RuntimeGains {
  let own = gains.get(cue);
  if (!own) {
    own = { transportFade: 1, duck: 1, envelope: 1, fadedBy: null };
    gains.set(cue, own);
  }
  return own;
}
