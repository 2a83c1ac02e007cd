import { audioEngine } from './engine/audio-engine';
import { readPcm } from './engine/read-pcm';
import type { Refusal } from './engine/voices';
import { createAnswers, positionAnswer } from './modules/answers';
import { EXPECTED_NATIVE_PHASE, EXPECTED_NATIVE_SIGNATURE } from './modules/build-info';
import { endpointRecord } from './modules/endpoint-record';
import { streamStatus } from './modules/stream-status';
import { voiceTelemetry } from './modules/voice-telemetry';
import type { WasapiModule } from './modules/wasapi-module';
import type { Endpoint } from './sinks/output-devices';

const engine = audioEngine();
const { stream, voices } = engine;
const keyOf = (voiceId: number) => `wasapi ${voiceId}`;
/** Voices that were loaded as test buffers, which are cleared together. */
const testVoices = new Set<number>();
let endNotifications = () => {};

const answer = createAnswers(engine, 'wasapi');

const levelsSet = (refusal: Refusal, what: string) =>
  answer(refusal, { nativeVoiceContainerStatus: `native-voice-${what}-updated` });

const recordOf = (endpoint: Endpoint) =>
  endpointRecord(endpoint, endpoint.id !== stream.missing()?.id);

function list(direction: Endpoint['direction']) {
  return engine.endpoints().filter((endpoint) => endpoint.direction === direction);
}

function defaultOf(direction: Endpoint['direction']) {
  const endpoint = list(direction).find(({ isDefault }) => isDefault);
  return endpoint ? recordOf(endpoint) : null;
}

const wasapi: WasapiModule = {
  ...engine.timecode,
  connectToApplication: engine.connect,
  disconnectFromApplication: engine.end,

  getNativeBuildInfo: () => ({
    phase: EXPECTED_NATIVE_PHASE,
    signature: EXPECTED_NATIVE_SIGNATURE,
  }),

  listPlaybackDevices: () => list('output').map(recordOf),
  listRecordingDevices: () => list('input').map(recordOf),
  getDefaultPlaybackDevice: () => defaultOf('output'),
  getDefaultRecordingDevice: () => defaultOf('input'),
  startNativeAudioDeviceNotifications(callback) {
    endNotifications();
    endNotifications = engine.onEndpointsChanged(() =>
      callback({ engine: 'wasapi', reason: 'devices-changed' }),
    );
    return { ok: true, wasapiNotifications: true, asioNotifications: true };
  },
  stopNativeAudioDeviceNotifications() {
    endNotifications();
    return { ok: true };
  },

  nativePlaybackStatus: () => streamStatus(engine, 'wasapi'),
  nativePlaybackOpen: (deviceId) => answer(stream.open('wasapi', deviceId)),
  nativePlaybackStart: () => answer(stream.start('wasapi')),
  nativePlaybackStop() {
    stream.stop('wasapi');
    return answer(null);
  },
  nativePlaybackClose() {
    if (stream.isOwnedBy('wasapi')) voices.removeAll();
    stream.close('wasapi');
    return answer(null);
  },

  nativePlaybackLoadPcmTestBuffer(samples, sampleRate, channels, frameCount, gain, voiceId) {
    const pcm = readPcm(samples, channels, frameCount, sampleRate);
    const refusal =
      typeof pcm === 'string'
        ? pcm
        : voices.load(keyOf(voiceId), pcm, { gain, armed: false, last: true });
    if (refusal === null) testVoices.add(voiceId);
    return answer(refusal, { pcmTestBufferLoaded: true, pcmWriterStatus: 'pcm-loaded' });
  },
  nativePlaybackLoadStartupPcmBuffer(
    samples,
    sampleRate,
    channels,
    frameCount,
    gain,
    voiceId,
    armed,
    from,
  ) {
    const pcm = readPcm(samples, channels, frameCount, sampleRate);
    if (typeof pcm === 'string') return answer(pcm);
    return answer(voices.load(keyOf(voiceId), pcm, { gain, armed, from, last: false }));
  },
  // The gain that comes with further sound isn't used: the voice has its level since it was loaded.
  nativePlaybackAppendPcmBuffer(
    samples,
    sampleRate,
    channels,
    frameCount,
    _gain,
    last,
    voiceId,
    from,
  ) {
    const pcm = readPcm(samples, channels, frameCount, sampleRate);
    if (typeof pcm === 'string') return answer(pcm);
    return answer(voices.append(keyOf(voiceId), pcm, { from, last }));
  },
  nativePlaybackClearPcmTestBuffer() {
    for (const voiceId of testVoices) voices.remove(keyOf(voiceId));
    testVoices.clear();
    return answer(null);
  },

  nativePlaybackReleaseVoiceGroup: (voiceIds) => answer(voices.start(voiceIds.map(keyOf))),
  nativePlaybackPauseVoice: (voiceId) => answer(voices.pause(keyOf(voiceId))),
  nativePlaybackResumeVoice: (voiceId) => answer(voices.start([keyOf(voiceId)])),
  nativePlaybackSeekVoice: (voiceId, seconds) => answer(voices.seek(keyOf(voiceId), seconds)),
  nativePlaybackSetVoicePasses: (voiceId, passes, seconds) =>
    answer(voices.setPasses(keyOf(voiceId), passes, seconds)),
  nativePlaybackGetVoicePosition: (voiceId) =>
    positionAnswer(answer, voiceId, voices.place(keyOf(voiceId))),
  nativePlaybackDestroyVoice(voiceId) {
    voices.remove(keyOf(voiceId));
    return answer(null);
  },
  nativePlaybackCleanupFinishedVoices() {
    voices.removeFinished();
    return answer(null);
  },
  nativePlaybackReleaseProjectResources() {
    voices.removeAll();
    engine.timecode.stopAll();
    return answer(null);
  },

  nativePlaybackSetVoiceGain: (voiceId, gain) =>
    levelsSet(voices.setLevels(keyOf(voiceId), [gain], [0, gain]), 'gain'),
  nativePlaybackSetVoiceStereoGain: (voiceId, left, right) =>
    levelsSet(voices.setLevels(keyOf(voiceId), [left], [0, right]), 'stereo-gain'),
  nativePlaybackSetVoiceOutputMatrix: (voiceId, left, right, rampMs) =>
    levelsSet(voices.setLevels(keyOf(voiceId), left, right, rampMs), 'output-matrix'),
  nativePlaybackSetVoiceEq: (voiceId, eq) => answer(voices.setEq(keyOf(voiceId), eq)),
  nativePlaybackGetVoiceProcessorTelemetry: (voiceId) => voiceTelemetry(voices, keyOf(voiceId)),
};

export const {
  connectToApplication,
  disconnectFromApplication,
  getNativeBuildInfo,
  listPlaybackDevices,
  listRecordingDevices,
  getDefaultPlaybackDevice,
  getDefaultRecordingDevice,
  startNativeAudioDeviceNotifications,
  stopNativeAudioDeviceNotifications,
  nativePlaybackStatus,
  nativePlaybackOpen,
  nativePlaybackStart,
  nativePlaybackStop,
  nativePlaybackClose,
  nativePlaybackLoadPcmTestBuffer,
  nativePlaybackLoadStartupPcmBuffer,
  nativePlaybackAppendPcmBuffer,
  nativePlaybackClearPcmTestBuffer,
  nativePlaybackReleaseVoiceGroup,
  nativePlaybackPauseVoice,
  nativePlaybackResumeVoice,
  nativePlaybackSeekVoice,
  nativePlaybackSetVoicePasses,
  nativePlaybackGetVoicePosition,
  nativePlaybackDestroyVoice,
  nativePlaybackCleanupFinishedVoices,
  nativePlaybackReleaseProjectResources,
  nativePlaybackSetVoiceGain,
  nativePlaybackSetVoiceStereoGain,
  nativePlaybackSetVoiceOutputMatrix,
  nativePlaybackSetVoiceEq,
  nativePlaybackGetVoiceProcessorTelemetry,
  startLtcOutput,
  pauseLtcOutput,
  resumeLtcOutput,
  seekLtcOutput,
  stopLtcOutput,
  getLtcOutputState,
} = wasapi;
