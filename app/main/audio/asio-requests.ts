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
  { answers: mixer, takeStream }: PlaybackRequests,
  watchdogLog: Log,
  driversListed: Promise<void>,
) {
  const { stream, proofs } = asio;

  /** Answers once the result stands in the log. */
  async function logged<Result extends object>(type: string, result: Result): Promise<Result> {
    await watchdogLog.appendWatchdogLogEntry({ type, ...result }, type);
    return result;
  }

  /** The same for what a cue may wait for: it is answered at once and logged afterwards. */
  function noted<Result extends object>(type: string, result: Result, about?: object): Result {
    setImmediate(() => logged(type, { ...about, ...result }));
    return result;
  }

  return {
    'morvane-audio:get-asio-status': () => asio.getStatus(),
    async 'morvane-audio:probe-asio-driver'(_from, driver) {
      await driversListed;
      return asio.probeDriver(driver);
    },
    'morvane-audio:get-asio-output-foundation': (_from, driver) => asio.getOutputFoundation(driver),
    'morvane-audio:open-asio-control-panel': () =>
      logged('asio-control-panel', asio.openControlPanel()),
    'morvane-audio:get-asio-watchdog-snapshot': (_from, reason) =>
      asio.buildWatchdogSnapshot(reason),
    async 'morvane-audio:write-asio-watchdog-snapshot'(_from, reason) {
      const snapshot = asio.buildWatchdogSnapshot(reason);
      const written = await watchdogLog.appendWatchdogLogEntry(snapshot, 'asio-watchdog-snapshot');
      return { snapshot, ...written };
    },

    'morvane-audio:start-asio-silent-stream'(from, driver) {
      takeStream(from);
      return logged('asio-silent-stream-start', stream.startSilentStream(driver));
    },
    'morvane-audio:start-asio-audible-test-tone'(from, driver) {
      takeStream(from);
      return logged('asio-audible-test-tone-start', stream.startAudibleTestToneFeed(driver));
    },
    'morvane-audio:start-asio-actual-cue-playback'(from, driver) {
      takeStream(from);
      return noted('asio-actual-cue-playback-start', stream.startActualCuePlayback(driver));
    },
    'morvane-audio:start-asio-persistent-callback'(from, driver) {
      takeStream(from);
      const started = stream.startPersistentCallbackSkeleton(driver);
      return logged('asio-persistent-callback-start', started);
    },
    'morvane-audio:stop-asio-stream': () => noted('asio-stream-stop', stream.stopStream()),
    'morvane-audio:validate-asio-silent-stream': (_from, driver) =>
      logged('asio-silent-stream-validation', proofs.validateSilentStream(driver)),
    'morvane-audio:validate-asio-audible-test-tone': (_from, driver) =>
      logged('asio-audible-test-tone-validation', proofs.validateAudibleTestToneFeed(driver)),
    'morvane-audio:validate-asio-persistent-callback': (_from, driver) =>
      logged(
        'asio-persistent-callback-validation',
        proofs.validatePersistentCallbackSkeleton(driver),
      ),

    'morvane-audio:enqueue-asio-cue-audio'(from, pcm, channels, voiceId, armed, last) {
      const sound = [pcm, PASS_RATE, channels || 2, ALL_FRAMES, 1, voiceId] as const;
      const loaded = mixer.nativePlaybackLoadStartupPcmBuffer(from, ...sound, armed, 0, last);
      return noted('asio-cue-audio-enqueue', loaded, { voiceId });
    },
    'morvane-audio:append-asio-cue-audio'(from, pcm, channels, voiceId, finalize) {
      const sound = [pcm, PASS_RATE, channels || 2, ALL_FRAMES, 1, finalize, voiceId] as const;
      const added = mixer.nativePlaybackAppendPcmBuffer(from, ...sound, undefined);
      return noted('asio-cue-audio-append', added, { voiceId, finalize });
    },
    'morvane-audio:release-asio-voice-group': mixer.nativePlaybackReleaseVoiceGroup,
    'morvane-audio:pause-asio-cue-audio': (from, voiceId) =>
      noted('asio-cue-audio-pause', mixer.nativePlaybackPauseVoice(from, voiceId), { voiceId }),
    'morvane-audio:resume-asio-cue-audio': (from, voiceId) =>
      noted('asio-cue-audio-resume', mixer.nativePlaybackResumeVoice(from, voiceId), { voiceId }),
    'morvane-audio:remove-asio-cue-audio': (from, voiceId) =>
      noted('asio-cue-audio-remove', mixer.nativePlaybackDestroyVoice(from, voiceId), { voiceId }),
    'morvane-audio:set-asio-voice-output-matrix'(from, voiceId, ...levels) {
      const set = mixer.nativePlaybackSetVoiceOutputMatrix(from, voiceId, ...levels);
      return noted('asio-voice-output-matrix', set, { voiceId });
    },
    'morvane-audio:set-asio-voice-eq': mixer.nativePlaybackSetVoiceEq,
    'morvane-audio:get-asio-voice-processor-telemetry':
      mixer.nativePlaybackGetVoiceProcessorTelemetry,
  } satisfies Partial<Handlers>;
}
