/*
 * Offers the audio engine as a module of plain functions under the name 'wasapi'. A request for
 * the stream or a voice goes to the engine or to the voice operations, and most come back through
 * `answer`, which shapes the reply. Samples pass through readPcm first, whose result is either
 * sound or a text that says what is wrong. What is kept here is small: the ids of the test voices
 * and the function that ends the current notifications.
 */
import { LEVEL_RAMP_MS } from '../../../bridge/requests/voices';
import { audioEngine } from './engine/audio-engine';
import { readPcm } from './engine/read-pcm';
import { createAnswers } from './modules/answers';
import { EXPECTED_NATIVE_PHASE, EXPECTED_NATIVE_SIGNATURE } from './modules/build-info';
import { endpointRecord } from './modules/endpoint-record';
import { streamStatus } from './modules/stream-status';
import { createVoiceOperations } from './modules/voice-operations';
import type { WasapiModule } from './modules/wasapi-module';
import type { Endpoint } from './sinks/output-devices';

const engine = audioEngine();
const { stream, voices } = engine;
/** Voices that were loaded as test buffers, which are cleared together. */
const testVoices = new Set<number>();
/**
 * Does nothing at first, so that it can be called before any notifications were started.
 */
let endNotifications = () => {};

const answer = createAnswers(engine, 'wasapi');
const voice = createVoiceOperations<number>(engine, 'wasapi', answer);

/**
 * For 'gain' the status reads 'native-voice-gain-updated'.
 */
const levelsSet = (what: string) => ({
  nativeVoiceContainerStatus: `native-voice-${what}-updated`,
});

/**
 * The second argument is false just for the device that the stream reports as missing. When none
 * is missing, undefined differs from every id and it is true.
 */
const recordOf = (endpoint: Endpoint) =>
  endpointRecord(endpoint, endpoint.id !== stream.missing()?.id);

function list(direction: Endpoint['direction']) {
  return engine.endpoints().filter((endpoint) => endpoint.direction === direction);
}

/**
 * Null when no device of this direction is marked as the default.
 */
function defaultOf(direction: Endpoint['direction']) {
  const endpoint = list(direction).find(({ isDefault }) => isDefault);
  return endpoint ? recordOf(endpoint) : null;
}

/**
 * The timecode and voice orders are spread first, so an entry below would win over one of the same
 * name.
 */
const wasapi: WasapiModule = {
  ...engine.timecode,
  ...voice.orders,
  connectToApplication: engine.connect,
  devicesKnown: engine.devicesKnown,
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
    // Ends the listener from an earlier start, or a change would be told to both callbacks.
    endNotifications();
    // The message doesn't carry the devices. Whoever gets it has to list them again.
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
  // Leaves the voices as they are, unlike closing.
  nativePlaybackStop() {
    stream.stop('wasapi');
    return answer(null);
  },
  nativePlaybackClose() {
    // Must come before the close, while the owner can still be asked. If the stream belongs to
    // someone else, the voices stay.
    if (stream.isOwnedBy('wasapi')) voices.removeAll();
    stream.close('wasapi');
    return answer(null);
  },

  nativePlaybackLoadPcmTestBuffer(samples, rate, channels, frames, gain, voiceId) {
    const pcm = readPcm(samples, channels, frames, rate);
    // Sound that can't be read leaves no id here, but its text still goes to voice.load below,
    // which makes the answer. The buffer is the whole sound, so `last` is true and nothing is
    // appended.
    if (typeof pcm !== 'string') testVoices.add(voiceId);
    const loaded = { pcmTestBufferLoaded: true, pcmWriterStatus: 'pcm-loaded' };
    return voice.load(voiceId, pcm, { gain, armed: false, last: true }, loaded);
  },
  nativePlaybackLoadStartupPcmBuffer(samples, rate, channels, frames, gain, voiceId, armed, from) {
    const pcm = readPcm(samples, channels, frames, rate);
    // An id that was a test voice before may now carry other sound. Were it kept in the set,
    // clearing the test buffers would remove this voice, too.
    testVoices.delete(voiceId);
    return voice.load(voiceId, pcm, { gain, armed, from, last: false });
  },
  // The gain of an append would apply the level twice.
  nativePlaybackAppendPcmBuffer: (samples, rate, channels, frames, _gain, last, voiceId, from) =>
    voice.append(voiceId, readPcm(samples, channels, frames, rate), { from, last }),
  nativePlaybackClearPcmTestBuffer() {
    // Touches the test voices alone; the others stay loaded.
    for (const voiceId of testVoices) voice.remove(voiceId);
    testVoices.clear();
    return answer(null);
  },

  nativePlaybackReleaseVoiceGroup: voice.start,
  nativePlaybackPauseVoice: voice.pause,
  nativePlaybackResumeVoice: voice.resume,
  nativePlaybackSeekVoice: voice.seek,
  nativePlaybackGetVoicePosition: voice.position,
  nativePlaybackDestroyVoice: voice.remove,
  nativePlaybackCleanupFinishedVoices() {
    voices.removeFinished();
    return answer(null);
  },
  // Goes further than the cleanup above: voices that haven't finished go as well, and timecode
  // stops. The stream itself isn't closed.
  nativePlaybackReleaseProjectResources() {
    voices.removeAll();
    engine.timecode.stopAll();
    return answer(null);
  },

  // A gain of 0.5 becomes [0.5] for the left and [0, 0.5] for the right: both sides get the same
  // level and neither is mixed into the other.
  nativePlaybackSetVoiceGain: (voiceId, gain) =>
    voice.setLevels(voiceId, [gain], [0, gain], LEVEL_RAMP_MS, levelsSet('gain')),
  // The same shape with a level for each side: 1 and 0.25 become [1] and [0, 0.25].
  nativePlaybackSetVoiceStereoGain: (voiceId, left, right) =>
    voice.setLevels(voiceId, [left], [0, right], LEVEL_RAMP_MS, levelsSet('stereo-gain')),
  // Here the caller gives whole lists and the length of the ramp, where the two above use
  // LEVEL_RAMP_MS.
  nativePlaybackSetVoiceOutputMatrix: (voiceId, left, right, rampMs) =>
    voice.setLevels(voiceId, left, right, rampMs, levelsSet('output-matrix')),
  nativePlaybackSetVoiceEq: voice.setEq,
  nativePlaybackGetVoiceProcessorTelemetry: voice.telemetry,
};

/**
 * Makes each function an export of its own. An entry added to the object must be named here as
 * well to be importable. Those not written out above, such as pauseVoices and startLtcOutput, come
 * from the two spreads.
 */
export const {
  connectToApplication,
  devicesKnown,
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
  nativePlaybackGetVoicePosition,
  nativePlaybackDestroyVoice,
  nativePlaybackCleanupFinishedVoices,
  nativePlaybackReleaseProjectResources,
  nativePlaybackSetVoiceGain,
  nativePlaybackSetVoiceStereoGain,
  nativePlaybackSetVoiceOutputMatrix,
  nativePlaybackSetVoiceEq,
  nativePlaybackGetVoiceProcessorTelemetry,
  pauseVoices,
  moveVoices,
  startLtcOutput,
  pauseLtcOutput,
  resumeLtcOutput,
  seekLtcOutput,
  stopLtcOutput,
  getLtcOutputState,
} = wasapi;
