import type { Handlers, PageLoad } from '../../bridge/operations';
import type { AsioDeviceManager } from '../../morvane-native/audio';
import { createPageHoldings } from '../page-holdings';
import type { WatchdogLog } from '../watchdog-log';

type Log = Pick<WatchdogLog, 'appendWatchdogLogEntry'>;

/** ASIO drivers and the voices on them, for pages. What a page plays ends with it. */
export function createAsioRequests(
  asio: AsioDeviceManager,
  watchdogLog: Log,
  driversListed: Promise<void>,
) {
  const { stream, voices, proofs } = asio;
  const held = createPageHoldings<string>(voices.removeCueAudio);
  const streams = createPageHoldings<'stream'>(() => {
    // Another page may still play.
    if (held.size === 0) stream.stopStream();
  });

  /** Answers once the result stands in the log. */
  async function logged<Result extends object>(
    type: string,
    result: Result,
    about?: object,
  ): Promise<Result> {
    await watchdogLog.appendWatchdogLogEntry({ type, ...about, ...result }, type);
    return result;
  }

  /**
   * The same for requests that a cue waits for: they are answered at once and logged afterwards.
   */
  function noted<Result extends object>(type: string, result: Result, about?: object): Result {
    setImmediate(() => logged(type, result, about));
    return result;
  }

  return {
    pageGone(page: PageLoad): void {
      held.end(page);
      streams.end(page);
    },
    handlers: {
      'morvane-audio:get-asio-status': () => asio.getStatus(),
      async 'morvane-audio:probe-asio-driver'(_from, driver) {
        await driversListed;
        return asio.probeDriver(driver);
      },
      'morvane-audio:get-asio-output-foundation': (_from, driver) =>
        asio.getOutputFoundation(driver),
      'morvane-audio:open-asio-control-panel': (_from, driver) =>
        logged('asio-control-panel', asio.openControlPanel(driver)),

      'morvane-audio:start-asio-silent-stream'(from, driver) {
        streams.take(from, 'stream');
        return logged('asio-silent-stream-start', stream.startSilentStream(driver));
      },
      'morvane-audio:start-asio-audible-test-tone'(from, driver) {
        streams.take(from, 'stream');
        return logged('asio-audible-test-tone-start', stream.startAudibleTestToneFeed(driver));
      },
      'morvane-audio:start-asio-actual-cue-playback'(from, driver) {
        streams.take(from, 'stream');
        return noted('asio-actual-cue-playback-start', stream.startActualCuePlayback(driver));
      },
      'morvane-audio:start-asio-persistent-callback'(from, driver) {
        streams.take(from, 'stream');
        return logged(
          'asio-persistent-callback-start',
          stream.startPersistentCallbackSkeleton(driver),
        );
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

      'morvane-audio:enqueue-asio-cue-audio'(from, ...sound) {
        const [, , voiceId] = sound;
        held.take(from, voiceId);
        return noted('asio-cue-audio-enqueue', voices.enqueueCueAudio(...sound), { voiceId });
      },
      'morvane-audio:append-asio-cue-audio'(_from, ...sound) {
        const [, , voiceId, finalize] = sound;
        return noted('asio-cue-audio-append', voices.appendCueAudio(...sound), {
          voiceId,
          finalize,
        });
      },
      'morvane-audio:set-asio-voice-output-matrix': (_from, voiceId, ...levels) =>
        noted('asio-voice-output-matrix', voices.setVoiceOutputMatrix(voiceId, ...levels), {
          voiceId,
        }),
      'morvane-audio:pause-asio-cue-audio': (_from, voiceId) =>
        noted('asio-cue-audio-pause', voices.pauseCueAudio(voiceId), { voiceId }),
      'morvane-audio:resume-asio-cue-audio': (_from, voiceId) =>
        noted('asio-cue-audio-resume', voices.resumeCueAudio(voiceId), { voiceId }),
      'morvane-audio:seek-asio-cue-audio': (_from, voiceId, seconds) =>
        noted('asio-cue-audio-seek', voices.seekCueAudio(voiceId, seconds), { voiceId, seconds }),
      'morvane-audio:get-asio-cue-audio-position': (_from, voiceId) =>
        voices.getCueAudioPosition(voiceId),
      'morvane-audio:remove-asio-cue-audio'(_from, voiceId) {
        held.forget(voiceId);
        return noted('asio-cue-audio-remove', voices.removeCueAudio(voiceId), { voiceId });
      },
      'morvane-audio:release-asio-voice-group': (_from, voiceIds) =>
        voices.releaseVoiceGroup(voiceIds),
      'morvane-audio:set-asio-voice-eq': (_from, voiceId, band) => voices.setVoiceEq(voiceId, band),
      'morvane-audio:get-asio-voice-processor-telemetry': (_from, voiceId) =>
        voices.getVoiceProcessorTelemetry(voiceId),

      'morvane-audio:get-asio-watchdog-snapshot': (_from, reason) =>
        asio.buildWatchdogSnapshot(reason),
      async 'morvane-audio:write-asio-watchdog-snapshot'(_from, reason) {
        const snapshot = asio.buildWatchdogSnapshot(reason);
        const written = await watchdogLog.appendWatchdogLogEntry(
          snapshot,
          'asio-watchdog-snapshot',
        );
        return { snapshot, ...written };
      },
    } satisfies Partial<Handlers>,
  };
}
