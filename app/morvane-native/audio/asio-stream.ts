import type { AsioDriverRequest, AsioStatus, AsioStream } from '../../bridge/requests/asio';
import { type MixerReply, refused } from '../../bridge/requests/sound-stream';
import { findDriverOf, probeOf } from './asio-drivers';
import type { AudioEngine } from './native/engine/audio-engine';
import { normalizeDriverRequest, outputFoundationOf } from './output-foundation';

/** The output stream, opened by a driver's name. It runs until it is stopped. */
export interface AsioStreamControl {
  startSilentStream(request: AsioDriverRequest): AsioStream;
  startActualCuePlayback(request: AsioDriverRequest): AsioStream;
  /** An older name of `startActualCuePlayback`: no tone is ever made. */
  startAudibleTestToneFeed(request: AsioDriverRequest): AsioStream;
  /** Keeps a stream that runs, also on another driver when the request names none. */
  startPersistentCallbackSkeleton(request: AsioDriverRequest): AsioStream;
  stopStream(): MixerReply;
}

/** What the log and support are told of a start for cues. */
const CUE_PLAYBACK = {
  asioPlaybackMode: 'actual-cue-audio',
  asioCueAudioFeed: true,
  realCueAudio: true,
  probeOnly: false,
  testToneEnabled: false,
  audibleProof: false,
  persistentDriverLifecycle: true,
  standardAudibleBlocked: true,
};

export function createAsioStream(
  engine: AudioEngine,
  getStatus: () => AsioStatus,
): AsioStreamControl {
  /** An unknown driver is refused; a request that names none means the default one. */
  function start(request: AsioDriverRequest): AsioStream {
    const asked = normalizeDriverRequest(request);
    const driver = findDriverOf(engine, asked);
    if (typeof driver === 'string') return refused(driver);

    const { stream } = engine;
    const { id } = driver.endpoint;
    const { view } = stream;
    const forceReopen = isForced(request);
    const reused = !forceReopen && view.state === 'running' && view.endpoint.id === id;
    if (forceReopen) stream.close(true);
    const refusal = reused ? null : (stream.open(id) ?? stream.start());
    if (refusal !== null) return refused(refusal);

    const now = { ...probeOf(driver), ...getStatus() };
    const outputFoundation = outputFoundationOf(now);
    return {
      ...now,
      // It runs also while its device is awaited, which the status calls an error.
      ok: true,
      ...{ outputFoundation, stereoOutputMap: outputFoundation.stereoOutputMap, forceReopen },
      reused,
      playbackStarted: true,
      callbackActive: true,
    };
  }

  function startActualCuePlayback(request: AsioDriverRequest): AsioStream {
    return { ...CUE_PLAYBACK, ...start(request) };
  }

  return {
    startSilentStream: start,
    startActualCuePlayback,
    startAudibleTestToneFeed: startActualCuePlayback,
    startPersistentCallbackSkeleton(request) {
      const { name = getStatus().driverName } = normalizeDriverRequest(request);
      const started = start({ ...request, name });
      if (!started.ok) return started;
      const status = started.reused ? 'already_running' : 'started';
      return { ...started, status: `persistent_callback_${status}` };
    },
    stopStream() {
      engine.closeStream();
      return { ok: true, status: 'ok' };
    },
  };
}

const isForced = (request: AsioDriverRequest) =>
  Boolean(request.forceReopen || request.asioForceReopen || request.forceFreshOpen);
