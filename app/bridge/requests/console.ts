/**
 * No page makes these requests. They are for whoever looks into a running application, and calls
 * them in the console of a page: `await PageBridge.getWasapiStatus()`.
 */
import { finite, number, text } from '../arguments';
import { type AnyRecord, type Result, request, type Skipped } from '../request';
import { type AsioReport, driver, report, stream } from './asio';
import type { AudioEngine, AuthorityState } from './audio-authority';
import type { PlaybackFormatProfile, WasapiStatus } from './audio-devices';
import { logged } from './diagnostics';
import { noticed, preparing, sameHandle, wholeFile } from './media';
import { closed, device, done, opened } from './midi';
import { type MixerReply, order, refused } from './sound-stream';
import { about, aboutVoice, named, type Pcm, telemetryRequest, type VoiceName } from './voices';

export interface PlaybackDecision {
  decision: string;
  /** Play through the native voices. */
  useNative: boolean;
  /** The page's own player may be heard. */
  allowStandardAudible: boolean;
  reason: string;
  engine: AudioEngine;
}

/** The test buffers are whole sounds, which are cleared together. */
interface TestBufferReply extends MixerReply {
  pcmTestBufferLoaded?: boolean;
  pcmWriterStatus?: string;
}

const formatProfile = request<Result<PlaybackFormatProfile>>();
const because = (reason?: string): [string] => [reason || 'manual'];
const aboutAsioVoice = aboutVoice<string>(text);

const logRequests = {
  writeWatchdogSessionSummary: logged(
    'morvane-watchdog:write-session-summary',
    (summary?: AnyRecord) => [summary ?? {}],
  ),
  getWatchdogLogLocation: request<Result<{ dir: string; path: string }>>()(
    'morvane-watchdog:get-log-location',
    () => [],
  ),
};

const midiPortRequests = {
  midiCloseAllInputs: done('midi:close-all-inputs', () => []),
  midiOpenOutput: opened('midi:open-output', device),
  midiCloseOutput: closed('midi:close-output', device),
  midiCloseAllOutputs: done('midi:close-all-outputs', () => []),
};

const decodedSoundRequests = {
  prepareNativeAudio: preparing(
    'morvane-media:prepare-audio',
    (filePath?: string, sampleRate?: number, channels?: number) => [
      ...wholeFile(filePath, sampleRate, channels),
    ],
  ),
  cancelNativeAudioPreparation: noticed('morvane-media:cancel-preparation', sameHandle),
  shutdownNativeAudioPreparation: noticed('morvane-media:shutdown-preparation', () => []),
};

/** Which engine plays, and at which format. */
const engineRequests = {
  getAudioAuthorityState: request<AuthorityState>((lastError) => ({
    ok: false,
    phase: '',
    selectedEngine: 'standard',
    nativeReady: false,
    lastError,
  }))('morvane-audio-authority:get-state', () => []),
  decidePlaybackAuthority: request<Result<PlaybackDecision>>()(
    'morvane-audio-authority:decide-playback',
    (cue?: object) => [cue ?? {}],
  ),
  getWasapiStatus: request<WasapiStatus | MixerReply>(refused)(
    'morvane-audio:get-wasapi-status',
    () => [],
  ),
  getPlaybackFormatProfile: formatProfile('morvane-audio:get-playback-format-profile', () => []),
  updateNativeInspectorSnapshot: formatProfile(
    'morvane-audio:update-native-inspector-snapshot',
    (snapshot?: AnyRecord) => [snapshot],
  ),
  refreshPlaybackFormatProfile: formatProfile(
    'morvane-audio:refresh-playback-format-profile',
    () => [],
  ),
};

/** Voices, by the numbers that pages give them. */
export const consoleVoiceRequests = {
  nativePlaybackPauseVoice: order('morvane-audio:native-playback-pause-voice', about.voice),
  nativePlaybackResumeVoice: order('morvane-audio:native-playback-resume-voice', about.voice),
  nativePlaybackSeekVoice: order(
    'morvane-audio:native-playback-seek-voice',
    (nativeVoiceId?: VoiceName, seconds?: number) => [named(nativeVoiceId), number(seconds, 0)],
  ),
  nativePlaybackSetVoiceGain: order(
    'morvane-audio:native-playback-set-voice-gain',
    (nativeVoiceId?: VoiceName, gain?: number) => [named(nativeVoiceId), finite(gain, 1)],
  ),
  nativePlaybackSetVoiceStereoGain: order(
    'morvane-audio:native-playback-set-voice-stereo-gain',
    (nativeVoiceId?: VoiceName, leftGain?: number, rightGain?: number) => [
      named(nativeVoiceId),
      finite(leftGain, 1),
      finite(rightGain, 1),
    ],
  ),
  nativePlaybackCleanupFinishedVoices: order(
    'morvane-audio:native-playback-cleanup-finished-voices',
    () => [],
  ),
  nativePlaybackReleaseProjectResources: order(
    'morvane-audio:native-playback-release-project-resources',
    () => [],
  ),
  nativePlaybackLoadPcmTestBuffer: request<TestBufferReply>(refused)(
    'morvane-audio:native-playback-load-pcm-test-buffer',
    (
      pcm: Float32Array,
      sampleRate: number,
      channels: number,
      frameCount: number,
      gain?: number,
      nativeVoiceId?: VoiceName,
    ) => [pcm, sampleRate, channels, frameCount, finite(gain, 0), named(nativeVoiceId)],
  ),
  nativePlaybackClearPcmTestBuffer: order(
    'morvane-audio:native-playback-clear-pcm-test-buffer',
    () => [],
  ),
};

const asioDriverRequests = {
  getAsioOutputFoundation: report('morvane-audio:get-asio-output-foundation', driver),
  getAsioWatchdogSnapshot: report('morvane-audio:get-asio-watchdog-snapshot', because),
  /** Writes the snapshot to the diagnostic log. */
  writeAsioWatchdogSnapshot: request<Result<{ snapshot: AsioReport; path?: string } & Skipped>>()(
    'morvane-audio:write-asio-watchdog-snapshot',
    because,
  ),
  startAsioAudibleTestTone: stream('morvane-audio:start-asio-audible-test-tone', driver),
  startAsioPersistentCallback: stream('morvane-audio:start-asio-persistent-callback', driver),
  validateAsioSilentStream: report('morvane-audio:validate-asio-silent-stream', driver),
  validateAsioAudibleTestTone: report('morvane-audio:validate-asio-audible-test-tone', driver),
  validateAsioPersistentCallback: report('morvane-audio:validate-asio-persistent-callback', driver),
};

/** The same voices, by older names. Here a voice goes by a text. */
const asioVoiceRequests = {
  enqueueAsioCueAudio: order(
    'morvane-audio:enqueue-asio-cue-audio',
    (pcm: Pcm, channels?: number, voiceId?: string, armPaused?: boolean, finalized?: boolean) => [
      pcm,
      finite(channels, 2),
      text(voiceId),
      Boolean(armPaused),
      finalized !== false,
    ],
  ),
  appendAsioCueAudio: order(
    'morvane-audio:append-asio-cue-audio',
    (pcm: Pcm, channels?: number, voiceId?: string, finalize?: boolean) => [
      pcm,
      finite(channels, 2),
      text(voiceId),
      Boolean(finalize),
    ],
  ),
  releaseAsioVoiceGroup: order(
    'morvane-audio:release-asio-voice-group',
    (voiceIds?: readonly string[]) => [Array.from(voiceIds ?? [], String)],
  ),
  pauseAsioCueAudio: order('morvane-audio:pause-asio-cue-audio', aboutAsioVoice.voice),
  resumeAsioCueAudio: order('morvane-audio:resume-asio-cue-audio', aboutAsioVoice.voice),
  removeAsioCueAudio: order('morvane-audio:remove-asio-cue-audio', aboutAsioVoice.voice),
  setAsioVoiceOutputMatrix: order(
    'morvane-audio:set-asio-voice-output-matrix',
    aboutAsioVoice.outputMatrix,
  ),
  setAsioVoiceEq: order('morvane-audio:set-asio-voice-eq', aboutAsioVoice.eq),
  getAsioVoiceProcessorTelemetry: telemetryRequest(
    'morvane-audio:get-asio-voice-processor-telemetry',
    aboutAsioVoice.voice,
  ),
};

export const consoleRequests = {
  ...logRequests,
  ...midiPortRequests,
  ...decodedSoundRequests,
  ...engineRequests,
  ...consoleVoiceRequests,
  ...asioDriverRequests,
  ...asioVoiceRequests,
};
