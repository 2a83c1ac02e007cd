import type { TimecodeState } from '../../../bridge/requests/midi';
import type { Needs } from '../../services';
import { createDeviceSession } from './device-session';
import type { TimecodeSession, TimecodeStart } from './session';

const LEVEL_DB = -12;

/**
 * Plays timecode as sound on an output of the mixer, from 1. It keeps the engine's stream as a cue
 * does: moved to another device, it would sound in that one's loudspeakers.
 */
export async function openLtcSession(
  { bridge, transport, watchdogLog }: Needs<'bridge' | 'transport' | 'watchdogLog'>,
  start: TimecodeStart,
  mixerOutput: number,
  isWanted: () => boolean,
): Promise<TimecodeSession> {
  const { sessionId, startFrame } = start;
  const stream = transport.holdStream();
  let hasReported = false;
  try {
    const engine = await stream.ready;
    if (!isWanted()) throw new Error('It was stopped.');
    const outputChannel = Math.max(0, Math.round(mixerOutput) - 1);
    const options = { ...start, engine, outputChannel, levelDb: LEVEL_DB };
    const reply = await bridge.audioStartLtcOutput(options);
    if (!reply.ok) throw new Error(reply.error || 'Native LTC start failed');

    const report = (event: string, state: TimecodeState, more?: { requestedFrame: number }) =>
      watchdogLog(event, { source: 'ltc', engine, sessionId, ...more, ...state });
    return createDeviceSession(
      {
        pause: () => bridge.audioPauseLtcOutput(engine, sessionId),
        resume: () => bridge.audioResumeLtcOutput(engine, sessionId),
        async seek(requestedFrame) {
          const sought = await bridge.audioSeekLtcOutput(engine, sessionId, requestedFrame);
          const state = await bridge.audioGetLtcOutputState(engine, sessionId);
          report('ltc-native-seek-diagnostics', state, { requestedFrame });
          return sought;
        },
        async getState() {
          const state = await bridge.audioGetLtcOutputState(engine, sessionId);
          if (state.ok && !hasReported) report('ltc-native-diagnostics', state);
          hasReported ||= state.ok;
          return state;
        },
        async stop() {
          await bridge.audioStopLtcOutput(engine, sessionId);
          stream.end();
        },
      },
      startFrame,
    );
  } catch (error) {
    stream.end();
    throw error;
  }
}
