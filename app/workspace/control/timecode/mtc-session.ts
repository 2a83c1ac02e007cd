import type { Needs } from '../../services';
import { createDeviceSession } from './device-session';
import type { TimecodeSession, TimecodeStart } from './session';

/** Sends MIDI time code to this output. Rejects with what is wrong. */
export async function openMtcSession(
  { bridge }: Needs<'bridge'>,
  start: TimecodeStart,
  deviceId: string,
): Promise<TimecodeSession> {
  const { sessionId, startFrame } = start;
  const options = { ...start, deviceId, mtcRateCode: getMtcRateCode(start) };
  const reply = await bridge.midiStartMtcOutput(options);
  if (!reply.ok) throw new Error(reply.error || 'Native MTC start failed');
  return createDeviceSession(
    {
      pause: () => bridge.midiPauseMtcOutput(sessionId),
      resume: () => bridge.midiResumeMtcOutput(sessionId),
      seek: (frame) => bridge.midiSeekMtcOutput(sessionId, frame),
      getState: () => bridge.midiGetMtcOutputState(sessionId),
      stop: () => bridge.midiStopMtcOutput(sessionId),
    },
    startFrame,
  );
}

function getMtcRateCode({ nominalFps, dropFrame }: TimecodeStart): number {
  if (nominalFps === 24) return 0;
  if (nominalFps === 25) return 1;
  return dropFrame ? 2 : 3;
}
