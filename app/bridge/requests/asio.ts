import { type AnyRecord, request } from '../request';
import type { AsioDriver } from './audio-devices';
import { type MixerReply, order, refused, type StreamStatus } from './sound-stream';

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
export const stream = request<AsioStream>(refused);
export const report = request<AsioReport>(refused);
export const driver = (request?: AsioDriverRequest): [AsioDriverRequest] => [request ?? {}];

export const asioRequests = {
  getAsioStatus: status('morvane-audio:get-asio-status', () => []),
  getAsioDrivers: request<AsioDriver[]>(() => [])('morvane-audio:get-asio-drivers', () => []),
  probeAsioDriver: request<AsioProbe>(refused)('morvane-audio:probe-asio-driver', driver),
  openAsioControlPanel: report('morvane-audio:open-asio-control-panel', driver),
  startAsioSilentStream: stream('morvane-audio:start-asio-silent-stream', driver),
  startAsioActualCuePlayback: stream('morvane-audio:start-asio-actual-cue-playback', driver),
  stopAsioStream: order('morvane-audio:stop-asio-stream', () => []),
};
