/** What both native engines know of their voices, and take for one. */
import { finite, number, numbers } from '../arguments';
import { type Result, request } from '../request';
import { type EngineMissing, engineMissing, type NativeStreamStatus } from './audio-devices';
import type { Handle } from './media';
import type { Passes, VoicePlace } from './passes';

/**
 * Samples, interleaved frame by frame; or those that a page holds by a lease, from the `first` frame
 * on. They stay in the main process, so that nothing waits behind them.
 */
export type Pcm = Float32Array | { leaseHandle: Handle; first: number };

/** How long a change of levels takes when the page doesn't say. */
export const LEVEL_RAMP_MS = 20;

/** The one band that a voice's equaliser has. */
export interface VoiceEq {
  enabled: boolean;
  frequency: number;
  gainDb: number;
  q: number;
}

export interface VoicePosition extends NativeStreamStatus {
  /** False when the engine holds no such voice. */
  found: boolean;
  voiceId?: number | string;
  /** Seconds of the voice's file. */
  currentTime?: number;
  duration?: number;
  place?: VoicePlace;
}

/** The spectrum and the levels of one voice. */
export interface VoiceTelemetry {
  ok?: boolean;
  backend?: 'wasapi' | 'asio';
  status?: string;
  error?: string | null;
  lastError?: string | null;
  fftReady?: boolean;
  sampleCount?: number;
  fftSize?: number;
  bins: number[];
  binFrequencies?: number[];
  /** Names a scale in dBFS; without it the bins go from 0 to 1. */
  rtaFormat?: string;
  inputPeak?: number;
  outputPeak?: number;
  peakBandDbfs?: number;
}

/** What a voice plays from now on. */
export interface VoiceMove {
  voiceId: number;
  passes: Passes;
  /** From this second of the file; null: from where it stands. */
  seconds: number | null;
  /** One that is silent sounds from there on. */
  starts: boolean;
}

/** Orders to several voices of one engine, which all follow on the same frame. */
export const voiceRequests = {
  pauseVoices: request<Result>()(
    'morvane-audio:pause-voices',
    (engine: EngineMissing['backend'], voiceIds: readonly number[]) => [engine, voiceIds],
  ),
  moveVoices: request<Result>()(
    'morvane-audio:move-voices',
    (engine: EngineMissing['backend'], moves: readonly VoiceMove[]) => [engine, moves],
  ),
};

/**
 * What is sent about one voice, the same to both engines. `name` completes the voice's id, which is
 * a number on one of them and a text on the other.
 */
export const aboutVoice = <Id>(name: (voiceId?: Id) => Id) => ({
  voice: (voiceId?: Id): [Id] => [name(voiceId)],
  seek: (voiceId?: Id, seconds?: number): [Id, number] => [name(voiceId), number(seconds, 0)],
  /**
   * Each row has the gains of one side into the outputs, from the first on. They are reached after
   * `rampMs`.
   */
  outputMatrix: (
    voiceId?: Id,
    leftGains?: ArrayLike<number>,
    rightGains?: ArrayLike<number>,
    rampMs?: number,
  ): [Id, left: number[], right: number[], rampMs: number] => [
    name(voiceId),
    numbers(leftGains),
    numbers(rightGains),
    finite(rampMs, LEVEL_RAMP_MS),
  ],
  eq: (voiceId?: Id, band?: Partial<VoiceEq>): [Id, Partial<VoiceEq>] => [
    name(voiceId),
    band ?? {},
  ],
});

/** These two have to say more than others when nobody answers. */
export const positionRequest = (engine: EngineMissing['backend']) =>
  request<VoicePosition>((error) => ({ ...engineMissing(engine)(error), found: false }));
export const telemetryRequest = (engine: EngineMissing['backend']) =>
  request<VoiceTelemetry>((error) => ({ ...engineMissing(engine)(error), bins: [] }));
