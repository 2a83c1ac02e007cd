import { formatCapturedHotKey } from '../../../morvane-core/control/hot-key';
import type { Needs } from '../../services';
import type { Listeners } from './listeners';
import { startCues } from './start-cues';

/** Starts the first cue of the show that has this key. False when none has. */
export function evaluateRuntimeHotCue(
  services: Needs<'playback'>,
  listeners: Listeners,
  event: KeyboardEvent,
): boolean {
  const hotKey = formatCapturedHotKey(event);
  const [first] = hotKey ? listeners.find({ hotKey }) : [];
  if (!first) return false;
  // Held, a key does what its press did, once.
  if (!event.repeat) startCues(services, [first]);
  return true;
}
