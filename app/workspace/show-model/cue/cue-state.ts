import { createSignal } from '../../../morvane-core/signal';
import type { Cue } from './cue';

/** The state of a running cue. It is no edit, never stored, and goes with the cue. */

export type CueRuntimeState = 'READY' | 'PREPARING' | 'PLAYING' | 'STOPPING' | 'ERROR';

const states = new WeakMap<Cue, { state: CueRuntimeState; message: string }>();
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
