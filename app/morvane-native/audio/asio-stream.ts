import type { AsioDriverRequest, AsioStream } from '../../bridge/requests/asio';
import type { AsioStatus } from '../../bridge/requests/audio-devices';
import { type AsioCall, type FailureWords, failureWords } from './asio-call';
import { normalizeDriverRequest, outputFoundationOf } from './asio-outputs';

/** The one ASIO stream. It is silent where no voice plays, and runs until it is stopped. */
export interface AsioStreamControl {
  startSilentStream(request: AsioDriverRequest): AsioStream;
  startActualCuePlayback(request: AsioDriverRequest): AsioStream;
  /** An older name of `startActualCuePlayback`: no tone is ever made. */
  startAudibleTestToneFeed(request: AsioDriverRequest): AsioStream;
  /** Keeps a stream that runs on the same driver, or on any when the request names none. */
  startPersistentCallbackSkeleton(request: AsioDriverRequest): AsioStream;
  stopStream(): AsioStream;
}

const PHASE = 'ASIO stream';

export function createAsioStream(call: AsioCall, getStatus: () => AsioStatus): AsioStreamControl {
  /** `tell` describes the start in the words of its kind. */
  function start(
    request: AsioDriverRequest,
    words: FailureWords,
    flags: object,
    tell: (answer: AsioStream, forced: boolean) => object = () => ({}),
  ): AsioStream {
    const forced = isForced(request);
    const asked = {
      ...normalizeDriverRequest(request),
      ...flags,
      forceReopen: forced,
      asioForceReopen: forced,
    };
    const answer = call('startAsioSilentStream', words, () => [asked]);
    return {
      backend: 'asio',
      ...answer,
      phase: PHASE,
      ...tell(answer, forced),
      ...outputsOf({ ...asked, ...answer }),
    };
  }

  const stopStream = () => call('stopAsioStream', failureWords('stop_stream', 'stop'), () => []);

  const startActualCuePlayback = (request: AsioDriverRequest) =>
    start(
      request,
      failureWords('actual_cue_audio', 'callback'),
      { testToneEnabled: false, actualCueAudio: true, cueAudioEnabled: true, realCueAudio: true },
      (answer, forced) => ({
        status: answer.status || `actual_cue_audio_${outcomeOf(answer, forced)}`,
        asioPlaybackMode: 'actual-cue-audio',
        asioStreamStarted: Boolean(answer.asioStreamStarted || answer.playbackStarted),
        asioCallbackActive: Boolean(answer.asioCallbackActive || answer.callbackActive),
        asioCueAudioFeed: true,
        probeOnly: false,
        persistentDriverLifecycle: true,
        forceReopen: forced,
        reused: Boolean(answer.reused),
        realCueAudio: true,
        testToneEnabled: false,
        audibleProof: false,
        standardAudibleBlocked: true,
        note: answer.ok
          ? 'ASIO direct actual cue playback started on outputs 1-2. Test tone is disabled; feed decoded cue PCM through enqueueCueAudio(). Standard fallback remains blocked.'
          : 'ASIO direct actual cue playback did not fully start. Standard fallback remains blocked while ASIO is selected.',
      }),
    );

  return {
    startSilentStream: (request) =>
      start(request, failureWords('silent_stream', 'silent stream'), { testToneEnabled: false }),
    startActualCuePlayback,
    startAudibleTestToneFeed: startActualCuePlayback,

    startPersistentCallbackSkeleton(request) {
      const running = getStatus();
      if (!isForced(request) && isOn(running, request)) {
        return {
          ...running,
          backend: 'asio',
          ok: true,
          status: 'persistent_callback_already_running',
          phase: PHASE,
          persistentDriverLifecycle: true,
          playbackStarted: true,
          callbackActive: true,
          ...outputsOf({ ...request, ...running }),
        };
      }
      const words = failureWords('persistent_callback', 'callback');
      return start(request, words, {}, (answer, forced) => ({
        status: answer.ok
          ? 'persistent_callback_started'
          : answer.status || 'persistent_callback_start_incomplete',
        persistentDriverLifecycle: true,
        forceReopen: forced,
        reused: Boolean(answer.reused),
        note: answer.ok ? 'The ASIO callback runs.' : 'The ASIO callback did not fully start.',
      }));
    },

    stopStream,
  };
}

const isForced = (request: AsioDriverRequest) =>
  Boolean(request.forceReopen || request.asioForceReopen || request.forceFreshOpen);

function isOn(running: AsioStatus, request: AsioDriverRequest): boolean {
  const wanted = normalizeDriverRequest(request).name;
  const open = running.driverName?.trim();
  const sameDriver = !wanted || !open || wanted === open;
  return Boolean(running.streamStarted && running.buffersCreated && sameDriver);
}

function outcomeOf({ ok }: AsioStream, forced: boolean): string {
  if (!ok) return 'start_incomplete';
  return forced ? 'stream_force_reopened' : 'stream_started';
}

function outputsOf(facts: AsioDriverRequest) {
  const outputFoundation = outputFoundationOf(facts);
  const { stereoOutputMap } = outputFoundation;
  return { outputFoundation, stereoOutputMap, cueAudioEnabled: true };
}
