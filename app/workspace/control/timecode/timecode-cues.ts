import {
  getTimecodeCueValidation,
  getTimecodeRateInfo,
  getTimecodeSourceLabel,
} from '../../../morvane-core/control/timecode';
import { errorText } from '../../../morvane-core/error-text';
import { createQueue } from '../../../morvane-core/queue';
import { midiProfiles } from '../../../morvane-core/settings/midi-profiles';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { TimecodeCues } from '..';
import type { Listeners } from '../start-rules/listeners';
import { endWhatComesAgain, followTimecode } from '../start-rules/timecode';
import { createDueFrame } from './due-frame';
import { openInternalSession } from './internal-session';
import { openLtcSession } from './ltc-session';
import { openMtcSession } from './mtc-session';
import { describeTimecode, type RunningTimecode } from './running-timecode';
import type { TimecodeSession } from './session';

type TimecodeNeeds = Needs<
  'bridge' | 'clock' | 'settings' | 'playback' | 'transport' | 'log' | 'watchdogLog'
>;

const TICK_MS = 33;
export function createTimecodeCues(services: TimecodeNeeds, listeners: Listeners): TimecodeCues {
  const running = new Map<ActiveCue, RunningTimecode>();
  /** Sessions open one after the other: each ends the one before, which has to be there by then. */
  const queue = createQueue();
  const due = createDueFrame(services);
  let isTicking = false;

  async function start(timecode: RunningTimecode): Promise<void> {
    if (timecode.isStopped) return;
    await stopExistingTimecodeAuthority(timecode);
    if (timecode.isStopped) return;
    const startFrame = Math.round(due.exact(timecode));
    timecode.opening = open(timecode, startFrame);
    const session = await timecode.opening;
    // Whoever stopped the cue meanwhile ends the session.
    if (timecode.isStopped) return;
    timecode.session = session;
    timecode.told = { frame: startFrame, at: services.clock.now() };
    if (!isTicking) tick();
    // The device takes its time, and the cue may have been paused or moved meanwhile.
    if (timecode.isPaused || !due.isInStep(timecode)) await goOn(timecode, session);
  }

  /** Brings timecode to where it should be, where it runs on or stands. */
  async function goOn(timecode: RunningTimecode, session: TimecodeSession): Promise<void> {
    const frame = Math.round(due.exact(timecode));
    timecode.told = { frame, at: services.clock.now() };
    if (timecode.isPaused) await Promise.all([session.pause(), session.seek(frame)]);
    else await session.resume(frame);
  }

  /** The MIDI output that the cue needs, if any. Throws what the cue lacks. */
  async function getOutput({ active: { cue }, source }: RunningTimecode): Promise<string> {
    const { bridge, settings, log } = services;
    // The outputs are listed anew each time, since devices come and go.
    const outputs = source === 'mtc' ? await bridge.midiListOutputs() : undefined;
    const profiles = midiProfiles(settings.document.control.midi);
    const ready = getTimecodeCueValidation(cue, profiles, outputs);
    if (ready.ok) return ready.output?.id ?? '';
    log(`Timecode Cue: ${ready.message}`);
    throw new Error(ready.message);
  }

  async function stopExistingTimecodeAuthority(next: RunningTimecode): Promise<void> {
    for (const other of [...running.values()]) {
      if (other === next || !other.session) continue;
      await stopTimecode(other.active);
      const how = { reason: 'timecode-authority-replaced' };
      services.playback.stopActiveCue(other.active, how);
    }
  }

  async function open(timecode: RunningTimecode, startFrame: number): Promise<TimecodeSession> {
    const { active, source, output, frameRate } = timecode;
    const { clock, log } = services;
    const start = {
      sessionId: newSessionId(clock.date(), active.id),
      startFrame,
      ...getTimecodeRateInfo(frameRate),
    };
    try {
      if (source === 'internal') {
        return openInternalSession(() => due.reached(timecode));
      }
      if (source === 'mtc') return await openMtcSession(services, start, output);
      const mixerOutput = active.cue.timecodeMixerOutput ?? 1;
      return await openLtcSession(services, start, mixerOutput, () => !timecode.isStopped);
    } catch (error) {
      if (!timecode.isStopped) log(`${source.toUpperCase()} Cue failed: ${errorText(error)}`);
      throw error;
    }
  }

  function tick(): void {
    isTicking = running.size > 0;
    if (!isTicking) return;
    // Cues start on their very frame, unless the page is busy.
    const starting = [...running.values()].filter(
      ({ source, isPaused }) => source === 'internal' && !isPaused,
    );
    services.clock.after(
      Math.min(TICK_MS, ...starting.map((timecode) => due.msToNext(timecode))),
      tick,
    );
    for (const timecode of [...running.values()]) {
      const { session, active, toFrame } = timecode;
      if (!session) continue;
      follow(timecode, session);
      // What is wrong with a session is told when it is followed.
      if (!due.isInStep(timecode)) goOn(timecode, session).catch(() => {});
      if (timecode.source === 'internal') followTimecode(services, listeners, timecode);
      if (session.frame < toFrame || timecode.isStopped) continue;
      services.playback.stopActiveCue(active, { ended: true, reason: 'timecode-range-ended' });
    }
  }

  async function follow(timecode: RunningTimecode, session: TimecodeSession): Promise<void> {
    const { log, playback } = services;
    try {
      const error = await session.follow();
      timecode.isSilent = false;
      if (error === null || timecode.isStopped) return;
      log(`${getTimecodeSourceLabel(timecode.source)} stopped: ${error}`);
      playback.stopActiveCue(timecode.active, { error, reason: 'mtc-native-session-ended' });
    } catch (error) {
      if (!timecode.isSilent) log(`Timecode state error: ${errorText(error)}`);
      timecode.isSilent = true;
    }
  }

  /** Timecode was moved: what was jumped over isn't started, and what lies ahead now will be. */
  function arrive(timecode: RunningTimecode): void {
    timecode.pass.previousFrame = due.reached(timecode);
    if (!timecode.isHeld) endWhatComesAgain(services, timecode);
  }

  async function stopTimecode(active: ActiveCue): Promise<void> {
    const timecode = running.get(active);
    if (!timecode) return;
    running.delete(active);
    timecode.isStopped = true;
    // Why a session couldn't be opened is told by the start.
    const session = await timecode.opening?.catch(() => null);
    await session?.stop();
  }

  return {
    async readyTimecodeCue(active) {
      const timecode = describeTimecode(active);
      running.set(active, timecode);
      timecode.output = await getOutput(timecode);
    },

    async startTimecodeCue(active, atSeconds) {
      const timecode = running.get(active);
      if (!timecode) return;
      timecode.isPaused = active.pausedAt !== null;
      timecode.pass.previousFrame = due.reached(timecode, atSeconds);
      await queue(() => start(timecode));
    },

    async setTimecodePaused(active, paused) {
      const timecode = running.get(active);
      if (!timecode) return;
      timecode.isPaused = paused;
      if (!timecode.session) return;
      await (paused ? timecode.session.pause() : goOn(timecode, timecode.session));
    },

    async followTimecodeMove(active) {
      const timecode = running.get(active);
      if (!timecode) return;
      timecode.isPaused = active.pausedAt !== null;
      arrive(timecode);
      if (timecode.session) await goOn(timecode, timecode.session);
    },

    async seekTimecode(active, frame) {
      const timecode = running.get(active);
      if (!timecode?.session) return frame;
      const { actualFps } = getTimecodeRateInfo(timecode.frameRate);
      services.playback.setMediaSeconds(active, (frame - timecode.fromFrame) / actualFps);
      arrive(timecode);
      timecode.told = { frame, at: services.clock.now() };
      return timecode.session.seek(frame);
    },

    holdTimecode(active) {
      const timecode = running.get(active);
      if (!timecode) return () => {};
      timecode.isHeld = true;
      return () => {
        timecode.isHeld = false;
        endWhatComesAgain(services, timecode);
      };
    },

    stopTimecode,

    getTimecode(active) {
      const timecode = running.get(active);
      if (!timecode?.session) return null;
      const { source, frameRate, fromFrame, toFrame, session } = timecode;
      return { source, frameRate, fromFrame, toFrame, frame: session.frame };
    },
  };
}

/** No number is used twice, also when the page is loaded anew. */
function newSessionId(date: Date, runId: number): number {
  return date.getTime() * 1000 + (runId % 1000);
}
