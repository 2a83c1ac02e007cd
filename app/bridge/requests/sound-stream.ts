import { request } from '../request';

/** What the mixer answers to an order. */
export interface MixerReply {
  ok: boolean;
  /** "ok", "error", or how the stream is. */
  status: string;
  /** Why it was refused, or what is wrong with the stream. */
  lastError?: string;
  /** The same, for whoever reads it here. */
  error?: string;
}

export const refused = (why: string) =>
  ({ ok: false, status: 'error', error: why, lastError: why }) satisfies MixerReply;

export const order = request<MixerReply>(refused);

/** The one output stream, in which all voices sound. */
export interface StreamStatus extends MixerReply {
  /** The stream has a device. */
  opened?: boolean;
  /** It plays there. */
  started?: boolean;
  sampleRate?: number;

  /** While `lastError` says that nobody hears the stream: the device that it awaits. */
  deviceId?: string | undefined;
  channelCount?: number;
  bitsPerSample?: number;
  /** So many frames are mixed ahead. */
  bufferSize?: number;
  /** The same in seconds. */
  latency?: number;

  /** Levels are linear, from 0 to 1. */
  nativeMixPeak?: number;
  nativeOutputLevels?: number[];
  /** How many voices are heard. */
  nativeMixedVoiceCount?: number;
  /** How often sound came too late for the device. */
  nativeGapCount?: number;
}

const stream = request<StreamStatus>(refused);

export const streamRequests = {
  nativePlaybackStatus: stream('morvane-audio:native-playback-status', () => []),
  /** An empty id is the default endpoint. */
  nativePlaybackOpen: stream('morvane-audio:native-playback-open', (deviceId?: string) => [
    deviceId ?? '',
  ]),
  nativePlaybackStart: stream('morvane-audio:native-playback-start', () => []),
  /** Voices stand still until the next start. */
  nativePlaybackStop: stream('morvane-audio:native-playback-stop', () => []),
  /** All voices go. */
  nativePlaybackClose: stream('morvane-audio:native-playback-close', () => []),
};
