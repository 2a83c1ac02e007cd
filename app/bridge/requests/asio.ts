import { finite, text } from '../arguments';
import { type AnyRecord, type Result, request, type Skipped } from '../request';
import {
  type AsioDriver,
  type AsioOutputFoundation,
  type AsioStatus,
  type AsioStereoOutputMap,
  type EngineMissing,
  engineMissing,
} from './audio-devices';
import { aboutVoice, type Pcm, positionRequest, telemetryRequest } from './voices';

/** Names a driver and says how to open it; the driver gets the whole record. */
export interface AsioDriverRequest extends AnyRecord {
  name?: string;
  driverName?: string;
  asioDriverName?: string;
  driverIndex?: number;
  clsid?: string;
  /** Any of these opens the driver afresh, also while its stream runs. */
  forceReopen?: boolean;
  asioForceReopen?: boolean;
  forceFreshOpen?: boolean;
}

export interface AsioProbe extends AsioStatus {
  reportedName?: string;
  driverIndex?: number;
  clsid?: string;
  outputs?: unknown[];
  outputLatencyMs?: number;
  latencyMs?: number;
}

export interface AsioStream extends AsioStatus {
  asioPlaybackMode?: string;
  reused?: boolean;
  playbackStarted?: boolean;
  asioStreamStarted?: boolean;
  callbackActive?: boolean;
  asioCallbackActive?: boolean;
  stereoOutputMap?: AsioStereoOutputMap;
  note?: string;
}

export interface AsioControlPanel extends AsioStatus {
  supported?: boolean;
  /** The driver's settings may have changed: open it afresh the next time. */
  requiresFreshReopen?: boolean;
  stopResult?: AsioStream | null;
  refreshedProbe?: AsioProbe;
}

/** What a trial run of a driver found, step by step. */
export interface AsioProof extends AsioStream {
  type?: string;
  at?: string;
  steps?: object[];
  stereoReady?: boolean;
  callbackStarted?: boolean;
  callbackStopped?: boolean;
  callbackReused?: boolean;
  nonSilentProof?: boolean;
}

export interface AsioSnapshot extends Omit<AsioStatus, 'drivers'> {
  type?: 'asio-watchdog-snapshot';
  drivers?: object[];
  reason?: string;
  at?: string;
  discovery?: string;
  driverCount?: number;
  probe?: AsioProbe | null;
  driverOpened?: boolean;
  callbackActive?: boolean;
  nativeLoaded?: boolean;
  nativeLoadError?: string | null;
  nativeStatus?: AsioStatus;
  note?: string;
}

const missing = engineMissing('asio');
const status = request<AsioStatus>(missing);
const stream = request<AsioStream>(missing);
const proof = request<AsioProof>(missing);
const driver = (request?: AsioDriverRequest): [AsioDriverRequest] => [request ?? {}];
const about = aboutVoice<string>(text);
const because = (reason?: string): [string] => [reason || 'manual'];

export const asioRequests = {
  getAsioStatus: status('morvane-audio:get-asio-status', () => []),
  getAsioDrivers: request<AsioDriver[]>(() => [])('morvane-audio:get-asio-drivers', () => []),
  probeAsioDriver: request<AsioProbe>(missing)('morvane-audio:probe-asio-driver', driver),
  getAsioOutputFoundation: request<AsioOutputFoundation | EngineMissing>(missing)(
    'morvane-audio:get-asio-output-foundation',
    driver,
  ),
  startAsioSilentStream: stream('morvane-audio:start-asio-silent-stream', driver),
  validateAsioSilentStream: proof('morvane-audio:validate-asio-silent-stream', driver),
  startAsioAudibleTestTone: stream('morvane-audio:start-asio-audible-test-tone', driver),
  validateAsioAudibleTestTone: proof('morvane-audio:validate-asio-audible-test-tone', driver),
  startAsioActualCuePlayback: stream('morvane-audio:start-asio-actual-cue-playback', driver),
  enqueueAsioCueAudio: status(
    'morvane-audio:enqueue-asio-cue-audio',
    (
      pcm: Pcm,
      channels?: number,
      voiceId?: string,
      armPaused?: boolean,
      finalized?: boolean,
      fromFrame?: number,
    ) => [
      pcm,
      finite(channels, 2),
      text(voiceId),
      Boolean(armPaused),
      finalized !== false,
      fromFrame,
    ],
  ),
  appendAsioCueAudio: status(
    'morvane-audio:append-asio-cue-audio',
    (pcm: Pcm, channels?: number, voiceId?: string, finalize?: boolean, fromFrame?: number) => [
      pcm,
      finite(channels, 2),
      text(voiceId),
      Boolean(finalize),
      fromFrame,
    ],
  ),
  releaseAsioVoiceGroup: status(
    'morvane-audio:release-asio-voice-group',
    (voiceIds?: readonly string[]) => [Array.from(voiceIds ?? [], String)],
  ),
  setAsioVoiceOutputMatrix: status(
    'morvane-audio:set-asio-voice-output-matrix',
    about.outputMatrix,
  ),
  setAsioVoiceEq: status('morvane-audio:set-asio-voice-eq', about.eq),
  getAsioVoiceProcessorTelemetry: telemetryRequest('asio')(
    'morvane-audio:get-asio-voice-processor-telemetry',
    about.voice,
  ),
  removeAsioCueAudio: status('morvane-audio:remove-asio-cue-audio', about.voice),
  pauseAsioCueAudio: status('morvane-audio:pause-asio-cue-audio', about.voice),
  resumeAsioCueAudio: status('morvane-audio:resume-asio-cue-audio', about.voice),
  seekAsioCueAudio: status('morvane-audio:seek-asio-cue-audio', about.seek),
  getAsioCueAudioPosition: positionRequest('asio')(
    'morvane-audio:get-asio-cue-audio-position',
    about.voice,
  ),
  startAsioPersistentCallback: stream('morvane-audio:start-asio-persistent-callback', driver),
  validateAsioPersistentCallback: proof('morvane-audio:validate-asio-persistent-callback', driver),
  stopAsioStream: stream('morvane-audio:stop-asio-stream', () => []),
  openAsioControlPanel: request<AsioControlPanel>(missing)(
    'morvane-audio:open-asio-control-panel',
    driver,
  ),
  getAsioWatchdogSnapshot: request<AsioSnapshot>(missing)(
    'morvane-audio:get-asio-watchdog-snapshot',
    because,
  ),
  /** Writes the snapshot to the diagnostic log. */
  writeAsioWatchdogSnapshot: request<Result<{ snapshot: AsioSnapshot; path?: string } & Skipped>>()(
    'morvane-audio:write-asio-watchdog-snapshot',
    because,
  ),
};
