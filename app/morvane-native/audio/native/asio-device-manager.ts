/*
 * Offers the audio engine as a set of ASIO operations. Voice and timecode calls go on to helpers
 * built on the same engine, while drivers are looked up afresh from its endpoints at each request.
 * Starting finds a driver, then opens and starts the stream on its endpoint; a refusal at any step
 * ends the request with an answer made from its text. The stream is asked for and closed under the
 * name 'asio', which tells this user of it from others.
 */
import type { AsioDriverRequest } from '../../../bridge/requests/asio';
import type { AsioStatus } from '../../../bridge/requests/audio-devices';
import { audioEngine } from './engine/audio-engine';
import { readPcm } from './engine/read-pcm';
import { SAMPLE_RATE } from './mixer/rate';
import { createAnswers } from './modules/answers';
import type { AsioModule } from './modules/asio-module';
import { driversOf, findDriver, probeOf } from './modules/drivers';
import { streamStatus } from './modules/stream-status';
import { createVoiceOperations } from './modules/voice-operations';
import { inNumbers } from './worker/stream-state';

const engine = audioEngine();
const { stream, voices } = engine;
const answer = createAnswers(engine, 'asio');
const voice = createVoiceOperations<string>(engine, 'asio', answer);

function status(): AsioStatus {
  const { status: state, ...now } = streamStatus(engine, 'asio');
  const view = stream.seenBy('asio');
  // False when the view has no endpoint, undefined when no driver has that endpoint any more.
  // Spreading either adds nothing, so the driver's name and output count are then left out.
  const driver =
    'endpoint' in view &&
    driversOf(engine.endpoints()).find(({ endpoint }) => endpoint.id === view.endpoint.id);
  // Null before the application has connected; the counts below are 0 then.
  const numbers = engine.meters()?.numbers;
  return {
    ...now,
    // While nothing is wrong, the wrapper names the status itself.
    ...(view.state === 'lost' && { status: state, error: view.error }),
    streamStarted: view.state === 'running',
    buffersCreated: 'endpoint' in view,
    currentSampleRate: SAMPLE_RATE,
    callbackCount: numbers?.[inNumbers.blocks] ?? 0,
    nonZeroWriteCount: numbers?.[inNumbers.blocksWithSound] ?? 0,
    inputCount: 0,
    ...(driver && { driverName: driver.name, outputCount: driver.endpoint.channels }),
  } as AsioStatus;
}

/**
 * Gives the driver, or a string that says why there is none. Callers must check for the string
 * first.
 */
const find = (request: AsioDriverRequest) => findDriver(driversOf(engine.endpoints()), request);

const asio: AsioModule = {
  ...engine.timecode,
  ...voice.orders,
  connectToApplication: engine.connect,
  devicesKnown: engine.devicesKnown,
  disconnectFromApplication: engine.end,

  getAsioBuildInfo: () => ({
    backend: 'asio',
    discoveryCompiled: true,
    playbackCompiled: true,
    driverOpenCompiled: true,
    capabilityProbeCompiled: true,
  }),
  getAsioStatus: status,
  listAsioDrivers: () => driversOf(engine.endpoints()).map(({ endpoint: _, ...driver }) => driver),
  probeAsioDriver(request) {
    const driver = find(request);
    return typeof driver === 'string' ? answer(driver) : probeOf(driver);
  },

  startAsioSilentStream(request) {
    const driver = find(request);
    if (typeof driver === 'string') return answer(driver);
    const view = stream.seenBy('asio');
    // Worked out before anything is closed, since it depends on the stream as it was. A stream
    // running on another endpoint doesn't count.
    const reused =
      view.state === 'running' && view.endpoint.id === driver.endpoint.id && !request.forceReopen;
    if (request.forceReopen) stream.close('asio', true);
    // `start` runs only when `open` gave no refusal, and the first refusal is the one that is
    // answered.
    const refusal = reused
      ? null
      : (stream.open('asio', driver.endpoint.id) ?? stream.start('asio'));
    if (refusal !== null) return answer(refusal);
    // The order matters: the fields written out here replace those of the same name from the two
    // spreads.
    return {
      ...probeOf(driver),
      ...status(),
      status: 'stream_running',
      ok: true,
      reused,
      playbackStarted: true,
      asioStreamStarted: true,
      callbackActive: true,
      asioCallbackActive: true,
    };
  },
  stopAsioStream() {
    // The voices belong to the engine, not to ASIO, so they are removed only if ASIO owns the
    // stream. This is asked before the stream is closed.
    if (stream.isOwnedBy('asio')) voices.removeAll();
    stream.close('asio');
    return answer(null);
  },

  enqueueAsioCueAudio: (samples, channels, voiceId, armed, last, from) =>
    voice.load(voiceId, readPcm(samples, channels), { gain: 1, armed, from, last }),
  appendAsioCueAudio: (samples, channels, voiceId, last, from) =>
    voice.append(voiceId, readPcm(samples, channels), { from, last }),
  releaseAsioVoiceGroup: voice.start,
  pauseAsioCueAudio: voice.pause,
  resumeAsioCueAudio: voice.resume,
  seekAsioCueAudio: voice.seek,
  getAsioCueAudioPosition: voice.position,
  removeAsioCueAudio: voice.remove,
  setAsioVoiceOutputMatrix: voice.setLevels,
  setAsioVoiceEq: voice.setEq,
  getAsioVoiceProcessorTelemetry: voice.telemetry,
};

/**
 * Callers get the functions without the object around them, so none of them may rely on `this`. A
 * new operation must be named here as well to be exported.
 */
export const {
  connectToApplication,
  devicesKnown,
  disconnectFromApplication,
  getAsioBuildInfo,
  getAsioStatus,
  listAsioDrivers,
  probeAsioDriver,
  startAsioSilentStream,
  stopAsioStream,
  enqueueAsioCueAudio,
  appendAsioCueAudio,
  releaseAsioVoiceGroup,
  pauseAsioCueAudio,
  resumeAsioCueAudio,
  seekAsioCueAudio,
  getAsioCueAudioPosition,
  removeAsioCueAudio,
  setAsioVoiceOutputMatrix,
  setAsioVoiceEq,
  getAsioVoiceProcessorTelemetry,
  pauseVoices,
  moveVoices,
  startLtcOutput,
  pauseLtcOutput,
  resumeLtcOutput,
  seekLtcOutput,
  stopLtcOutput,
  getLtcOutputState,
} = asio;
