import { getTimecodeRateInfo } from '../../../morvane-core/control/timecode';
import type { Needs } from '../../services';
import type { RunningTimecode } from '../timecode/running-timecode';
import { getTimecodeTriggerFrame, type Listeners } from './listeners';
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

/** Ends what running timecode has started, and will start again on its way from where it is now. */
export function endWhatComesAgain(
  { playback }: Needs<'playback'>,
  { active, frameRate, toFrame, pass }: RunningTimecode,
): void {
  for (const run of [...playback.activeCues()]) {
    if (run.call?.timecode !== active || run.phase === 'stopping') continue;
    const frame = getTimecodeTriggerFrame(run.call.cue, frameRate);
    if (frame === null || frame <= pass.previousFrame || frame > toFrame) continue;
    playback.stopActiveCue(run, { reason: 'timecode-sought' });
  }
}
