import { finite, text } from '../arguments';
import { type AnyRecord, type Result, request, type Skipped } from '../request';
import type { AsioDriver } from './audio-devices';
import { type MixerReply, refused, type StreamStatus } from './sound-stream';
import { aboutVoice, type Pcm, telemetryRequest } from './voices';

/** Names a driver and says how to open it. */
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

/** What a driver offers. */
export interface AsioProbe extends MixerReply {
  driverName?: string;
  reportedName?: string;
  driverIndex?: number;
  clsid?: string;
  /** The endpoint that the driver stands for. */
  deviceId?: string;
  outputCount?: number;
  inputCount?: number;
  outputs?: unknown[];
  sampleRate?: number;
  bufferPreferred?: number;
  bufferSize?: number;
}

export interface AsioStatus extends StreamStatus {
  /** The driver that is open, and how many channels it has. */
  driverName?: string;
  outputCount?: number;
  buffersCreated?: boolean;
  streamStarted?: boolean;
  /** So many blocks were played, and so many of them weren't silent. */
  callbackCount?: number;
  nonZeroWriteCount?: number;
  /** Drivers can show a panel of their own. */
  controlPanelAvailable?: boolean;
}

export interface AsioStream extends AsioStatus {
  /** The stream ran already, and goes on. */
  reused?: boolean;
  playbackStarted?: boolean;
  callbackActive?: boolean;
}

/** For the log and for support: no page reads its fields. */
export type AsioReport = AnyRecord & { ok?: boolean; status: string };

const status = request<AsioStatus>(refused);
const stream = request<AsioStream>(refused);
const report = request<AsioReport>(refused);
const order = request<MixerReply>(refused);
const driver = (request?: AsioDriverRequest): [AsioDriverRequest] => [request ?? {}];
const about = aboutVoice<string>(text);
const because = (reason?: string): [string] => [reason || 'manual'];

export const asioRequests = {
  getAsioStatus: status('morvane-audio:get-asio-status', () => []),
  getAsioDrivers: request<AsioDriver[]>(() => [])('morvane-audio:get-asio-drivers', () => []),
  probeAsioDriver: request<AsioProbe>(refused)('morvane-audio:probe-asio-driver', driver),
  getAsioOutputFoundation: report('morvane-audio:get-asio-output-foundation', driver),
  openAsioControlPanel: report('morvane-audio:open-asio-control-panel', driver),
  getAsioWatchdogSnapshot: report('morvane-audio:get-asio-watchdog-snapshot', because),
  /** Writes the snapshot to the diagnostic log. */
  writeAsioWatchdogSnapshot: request<Result<{ snapshot: AsioReport; path?: string } & Skipped>>()(
    'morvane-audio:write-asio-watchdog-snapshot',
    because,
  ),

  startAsioSilentStream: stream('morvane-audio:start-asio-silent-stream', driver),
  startAsioAudibleTestTone: stream('morvane-audio:start-asio-audible-test-tone', driver),
  startAsioActualCuePlayback: stream('morvane-audio:start-asio-actual-cue-playback', driver),
  startAsioPersistentCallback: stream('morvane-audio:start-asio-persistent-callback', driver),
  stopAsioStream: order('morvane-audio:stop-asio-stream', () => []),
  validateAsioSilentStream: report('morvane-audio:validate-asio-silent-stream', driver),
  validateAsioAudibleTestTone: report('morvane-audio:validate-asio-audible-test-tone', driver),
  validateAsioPersistentCallback: report('morvane-audio:validate-asio-persistent-callback', driver),
};

/** The same as `voiceRequests`, by older names. Here a voice goes by a text. */
export const asioVoiceRequests = {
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
  pauseAsioCueAudio: order('morvane-audio:pause-asio-cue-audio', about.voice),
  resumeAsioCueAudio: order('morvane-audio:resume-asio-cue-audio', about.voice),
  removeAsioCueAudio: order('morvane-audio:remove-asio-cue-audio', about.voice),
  setAsioVoiceOutputMatrix: order('morvane-audio:set-asio-voice-output-matrix', about.outputMatrix),
  setAsioVoiceEq: order('morvane-audio:set-asio-voice-eq', about.eq),
  getAsioVoiceProcessorTelemetry: telemetryRequest(
    'morvane-audio:get-asio-voice-processor-telemetry',
    about.voice,
  ),
};
