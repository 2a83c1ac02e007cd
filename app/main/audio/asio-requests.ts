/*
 * Makes the handlers for a page's ASIO requests. Questions about drivers go to the device manager,
 * starts and stops to its stream, validations to its proofs, and all that concerns a voice to the
 * mixer's own handlers, with the arguments put in their order. Most results pass through `logged`
 * or `noted` on their way back, which differ in whether the page waits for the log.
 */
import type { Handlers } from '../../bridge/operations';
import { PASS_RATE } from '../../morvane-core/sound/passes';
import type { AsioDeviceManager } from '../../morvane-native/audio';
import type { WatchdogLog } from '../watchdog-log';
import type { PlaybackRequests } from './playback-requests';

type Log = Pick<WatchdogLog, 'appendWatchdogLogEntry'>;

/** Gives all of a page's samples to the mixer. */
const ALL_FRAMES = Number.POSITIVE_INFINITY;

/** ASIO drivers, and ASIO's names for what the mixer does with voices. */
export function createAsioRequests(
  asio: AsioDeviceManager,
  { handlers: mixer, takeStream }: PlaybackRequests,
  watchdogLog: Log,
  driversListed: Promise<void>,
) {
  const { stream, proofs } = asio;

  /** Answers once the result stands in the log. */
  async function logged<Result extends object>(type: string, result: Result): Promise<Result> {
    // The operation has run by now, as its result is the argument. That must be the finished
    // object: a promise would add no fields to the entry.
    await watchdogLog.appendWatchdogLogEntry({ type, ...result }, type);
    return result;
  }

  /**
   * As `logged`, for what a cue may wait for: the result is answered at once and logged afterwards.
   */
  function noted<Result extends object>(type: string, result: Result, about?: object): Result {
    // Runs after the current turn, so the answer doesn't wait for it. `about` goes into the entry
    // only, and fields of the result win over its own.
    setImmediate(() => logged(type, { ...about, ...result }));
    return result;
  }

  // The three mixer handlers that stand here without a function around them answer without a log
  // entry.
  return {
    getAsioStatus: () => asio.getStatus(),
    async probeAsioDriver(_from, driver) {
      // The same promise for each probe: once it is fulfilled, later probes hardly wait.
      await driversListed;
      return asio.probeDriver(driver);
    },
    getAsioOutputFoundation: (_from, driver) => asio.getOutputFoundation(driver),
    openAsioControlPanel: () => logged('asio-control-panel', asio.openControlPanel()),
    getAsioWatchdogSnapshot: (_from, reason) => asio.buildWatchdogSnapshot(reason),
    async writeAsioWatchdogSnapshot(_from, reason) {
      const snapshot = asio.buildWatchdogSnapshot(reason);
      // Not through `logged`, which would drop what the log answers; the page gets that beside the
      // snapshot.
      const written = await watchdogLog.appendWatchdogLogEntry(snapshot, 'asio-watchdog-snapshot');
      return { snapshot, ...written };
    },

    startAsioSilentStream(from, driver) {
      // Each of the four starts takes the stream for the asking page before it touches the driver.
      takeStream(from);
      return logged('asio-silent-stream-start', stream.startSilentStream(driver));
    },
    startAsioAudibleTestTone(from, driver) {
      takeStream(from);
      return logged('asio-audible-test-tone-start', stream.startAudibleTestToneFeed(driver));
    },
    startAsioActualCuePlayback(from, driver) {
      takeStream(from);
      // The one start that is answered before it is logged, since a cue may be waiting for it.
      return noted('asio-actual-cue-playback-start', stream.startActualCuePlayback(driver));
    },
    startAsioPersistentCallback(from, driver) {
      takeStream(from);
      const started = stream.startPersistentCallbackSkeleton(driver);
      return logged('asio-persistent-callback-start', started);
    },
    stopAsioStream: () => noted('asio-stream-stop', stream.stopStream()),
    validateAsioSilentStream: (_from, driver) =>
      logged('asio-silent-stream-validation', proofs.validateSilentStream(driver)),
    validateAsioAudibleTestTone: (_from, driver) =>
      logged('asio-audible-test-tone-validation', proofs.validateAudibleTestToneFeed(driver)),
    validateAsioPersistentCallback: (_from, driver) =>
      logged(
        'asio-persistent-callback-validation',
        proofs.validatePersistentCallbackSkeleton(driver),
      ),

    enqueueAsioCueAudio(from, pcm, channels, voiceId, armed, last) {
      // The order is that of the mixer's parameters, and `as const` lets the compiler check each
      // place. No channel count, or 0, means 2.
      const sound = [pcm, PASS_RATE, channels || 2, ALL_FRAMES, 1, voiceId] as const;
      const loaded = mixer.nativePlaybackLoadStartupPcmBuffer(from, ...sound, armed, 0, last);
      return noted('asio-cue-audio-enqueue', loaded, { voiceId });
    },
    appendAsioCueAudio(from, pcm, channels, voiceId, finalize) {
      // Unlike in the call for a new voice, `finalize` comes before `voiceId` here.
      const sound = [pcm, PASS_RATE, channels || 2, ALL_FRAMES, 1, finalize, voiceId] as const;
      const added = mixer.nativePlaybackAppendPcmBuffer(from, ...sound, undefined);
      return noted('asio-cue-audio-append', added, { voiceId, finalize });
    },
    releaseAsioVoiceGroup: mixer.nativePlaybackReleaseVoiceGroup,
    pauseAsioCueAudio: (from, voiceId) =>
      noted('asio-cue-audio-pause', mixer.nativePlaybackPauseVoice(from, voiceId), { voiceId }),
    resumeAsioCueAudio: (from, voiceId) =>
      noted('asio-cue-audio-resume', mixer.nativePlaybackResumeVoice(from, voiceId), { voiceId }),
    removeAsioCueAudio: (from, voiceId) =>
      noted('asio-cue-audio-remove', mixer.nativePlaybackDestroyVoice(from, voiceId), { voiceId }),
    setAsioVoiceOutputMatrix(from, voiceId, ...levels) {
      // The levels are passed on as they came; the log entry gets the voice and the result,
      // without them.
      const set = mixer.nativePlaybackSetVoiceOutputMatrix(from, voiceId, ...levels);
      return noted('asio-voice-output-matrix', set, { voiceId });
    },
    setAsioVoiceEq: mixer.nativePlaybackSetVoiceEq,
    getAsioVoiceProcessorTelemetry: mixer.nativePlaybackGetVoiceProcessorTelemetry,
  } satisfies Partial<Handlers>;
}
