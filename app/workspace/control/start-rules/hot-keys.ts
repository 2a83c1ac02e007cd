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
  // Older shows name a key for accents as the browser does, with all others of them.
  const names = [formatCapturedHotKey(event), formatCapturedHotKey(event, event.key)];
  const [first] = names.flatMap((hotKey) => (hotKey ? listeners.find({ hotKey }) : []));
  if (!first) return false;
  // Held, a key does what its press did, once.
  if (!event.repeat) startCues(services, [first], { triggerSource: 'called' });
  return true;
}
