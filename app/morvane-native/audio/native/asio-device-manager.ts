import type { AsioDriverRequest } from '../../../bridge/requests/asio';
import type { AsioStatus } from '../../../bridge/requests/audio-devices';
import { audioEngine } from './engine/audio-engine';
import { readPcm } from './engine/read-pcm';
import { SAMPLE_RATE } from './mixer/rate';
import { createAnswers, positionAnswer } from './modules/answers';
import type { AsioModule } from './modules/asio-module';
import { driversOf, findDriver, probeOf } from './modules/drivers';
import { streamStatus } from './modules/stream-status';
import { voiceTelemetry } from './modules/voice-telemetry';
import { stream as numbers } from './worker/stream-state';

const engine = audioEngine();
const { stream, voices } = engine;
const keyOf = (voiceId: string) => `asio ${voiceId}`;
const answer = createAnswers(engine, 'asio');

function status(): AsioStatus {
  const { status: state, ...now } = streamStatus(engine, 'asio');
  const view = stream.seenBy('asio');
  const driver =
    'endpoint' in view &&
    driversOf(engine.endpoints()).find(({ endpoint }) => endpoint.id === view.endpoint.id);
  const counts = engine.meters()?.numbers;
  return {
    ...now,
    // While nothing is wrong, the wrapper names the status itself.
    ...(view.state === 'lost' && { status: state, error: view.error }),
    streamStarted: view.state === 'running',
    buffersCreated: 'endpoint' in view,
    currentSampleRate: SAMPLE_RATE,
    callbackCount: counts?.[numbers.blocks] ?? 0,
    nonZeroWriteCount: counts?.[numbers.blocksWithSound] ?? 0,
    inputCount: 0,
    ...(driver && { driverName: driver.name, outputCount: driver.endpoint.channels }),
  } as AsioStatus;
}

const find = (request: AsioDriverRequest) => findDriver(driversOf(engine.endpoints()), request);

const asio: AsioModule = {
  ...engine.timecode,
  connectToApplication: engine.connect,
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
    const reused =
      view.state === 'running' && view.endpoint.id === driver.endpoint.id && !request.forceReopen;
    if (request.forceReopen) stream.close('asio', true);
    const refusal = reused
      ? null
      : (stream.open('asio', driver.endpoint.id) ?? stream.start('asio'));
    if (refusal !== null) return answer(refusal);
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
    if (stream.isOwnedBy('asio')) voices.removeAll();
    stream.close('asio');
    return answer(null);
  },

  enqueueAsioCueAudio(samples, channels, voiceId, armed, last, from) {
    const pcm = readPcm(samples, channels);
    if (typeof pcm === 'string') return answer(pcm);
    return answer(voices.load(keyOf(voiceId), pcm, { gain: 1, armed, from, last }));
  },
  appendAsioCueAudio(samples, channels, voiceId, last, from) {
    const pcm = readPcm(samples, channels);
    if (typeof pcm === 'string') return answer(pcm);
    return answer(voices.append(keyOf(voiceId), pcm, { from, last }));
  },
  releaseAsioVoiceGroup: (voiceIds) => answer(voices.start(voiceIds.map(keyOf))),
  pauseAsioCueAudio: (voiceId) => answer(voices.pause(keyOf(voiceId))),
  resumeAsioCueAudio: (voiceId) => answer(voices.start([keyOf(voiceId)])),
  seekAsioCueAudio: (voiceId, seconds) => answer(voices.seek(keyOf(voiceId), seconds)),
  setAsioCueAudioPasses: (voiceId, passes, seconds) =>
    answer(voices.setPasses(keyOf(voiceId), passes, seconds)),
  getAsioCueAudioPosition: (voiceId) =>
    positionAnswer(answer, voiceId, voices.place(keyOf(voiceId))),
  removeAsioCueAudio(voiceId) {
    voices.remove(keyOf(voiceId));
    return answer(null);
  },
  setAsioVoiceOutputMatrix: (voiceId, left, right, rampMs) =>
    answer(voices.setLevels(keyOf(voiceId), left, right, rampMs)),
  setAsioVoiceEq: (voiceId, eq) => answer(voices.setEq(keyOf(voiceId), eq)),
  getAsioVoiceProcessorTelemetry: (voiceId) => voiceTelemetry(voices, keyOf(voiceId)),
};

export const {
  connectToApplication,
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
  setAsioCueAudioPasses,
  getAsioCueAudioPosition,
  removeAsioCueAudio,
  setAsioVoiceOutputMatrix,
  setAsioVoiceEq,
  getAsioVoiceProcessorTelemetry,
  startLtcOutput,
  pauseLtcOutput,
  resumeLtcOutput,
  seekLtcOutput,
  stopLtcOutput,
  getLtcOutputState,
} = asio;
