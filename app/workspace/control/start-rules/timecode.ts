import { getTimecodeRateInfo } from '../../../morvane-core/control/timecode';
import type { Needs } from '../../services';
import type { RunningTimecode } from '../timecode/timecode-cues';
import type { Listeners } from './listeners';
import { startCues } from './start-cues';
import { movePass } from './timecode-pass';

/** Starts the cues on the frames that running timecode has come over since the last call. */
export function followTimecode(
  services: Needs<'playback'>,
  listeners: Listeners,
  { active, session, frameRate, toFrame, pass, isPaused, isHeld }: RunningTimecode,
): void {
  if (!session || isPaused) return;
  // A busy page sees the end late. Nothing starts by what lies behind it.
  const frame = Math.min(session.frame, toFrame);
  const crossed = movePass(pass, frame, getTimecodeRateInfo(frameRate));
  if (isHeld || crossed.length === 0) return;
  const cues = listeners.find(...crossed.map((frame) => ({ frame, frameRate })));
  startCues(services, cues, { startedBy: active });
}
