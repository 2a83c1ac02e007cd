import { finite, numbers } from '../arguments';
import { request } from '../request';
import type { Handle } from './media';
import type { Passes, VoicePlace } from './passes';
import { type MixerReply, order, refused } from './sound-stream';

/** The mixer's voices. Both native engines play them, and so does whoever asks by ASIO's names. */

/** A voice goes by this as a text: 1 and "1" are the same one. */
export type VoiceName = number | string;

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

export interface VoicePosition extends MixerReply {
  /** False when the mixer holds no such voice. */
  found: boolean;
  /** Seconds of the voice's file. */
  currentTime?: number;
  duration?: number;
  place?: VoicePlace;
}

/** The spectrum and the levels of one voice. */
export interface VoiceTelemetry extends MixerReply {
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
  voiceId: VoiceName;
  passes: Passes;
  /** From this second of the file; null: from where it stands. */
  seconds: number | null;
  /** One that is silent sounds from there on. */
  starts: boolean;
}

/**
 * What is sent about one voice. `name` completes the voice's id, which is a number here and a text by
 * ASIO's names.
 */
export const aboutVoice = <Id>(name: (voiceId?: Id) => Id) => ({
  voice: (voiceId?: Id): [Id] => [name(voiceId)],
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

export const telemetryRequest = request<VoiceTelemetry>((error) => ({
  ...refused(error),
  bins: [],
}));

/** Voices are positive whole numbers; 0 is none. */
export const named = (voiceId?: VoiceName): VoiceName => voiceId ?? 0;
export const about = aboutVoice(named);

export const voiceRequests = {
  /** All on one frame. */
  pauseVoices: order('morvane-audio:pause-voices', (voiceIds: readonly VoiceName[]) => [voiceIds]),
  /** All on one frame, each to its own place. */
  moveVoices: order('morvane-audio:move-voices', (moves: readonly VoiceMove[]) => [moves]),
  /** Starts armed voices and paused ones, all on one frame. */
  nativePlaybackReleaseVoiceGroup: order(
    'morvane-audio:native-playback-release-voice-group',
    (voiceIds?: ArrayLike<number>) => [numbers(voiceIds).filter((id) => id > 0)],
  ),
  nativePlaybackGetVoicePosition: request<VoicePosition>((error) => ({
    ...refused(error),
    found: false,
  }))('morvane-audio:native-playback-get-voice-position', about.voice),

  /**
   * Takes the place of what the voice held. `fromFrame` says where the sound stands in its file, here
   * and for what is added; the file ends with the `last` of it.
   */
  nativePlaybackLoadStartupPcmBuffer: order(
    'morvane-audio:native-playback-load-startup-pcm-buffer',
    (
      pcm: Pcm,
      sampleRate: number,
      channels: number,
      frameCount: number,
      gain?: number,
      nativeVoiceId?: VoiceName,
      armPaused?: boolean,
      fromFrame?: number,
      last?: boolean,
    ) => [
      pcm,
      sampleRate,
      channels,
      frameCount,
      finite(gain, 1),
      named(nativeVoiceId),
      Boolean(armPaused),
      fromFrame,
      Boolean(last),
    ],
  ),
  nativePlaybackAppendPcmBuffer: order(
    'morvane-audio:native-playback-append-pcm-buffer',
    (
      pcm: Pcm,
      sampleRate: number,
      channels: number,
      frameCount: number,
      gain?: number,
      finalize?: boolean,
      nativeVoiceId?: VoiceName,
      fromFrame?: number,
    ) => [
      pcm,
      sampleRate,
      channels,
      frameCount,
      finite(gain, 1),
      finalize !== false,
      named(nativeVoiceId),
      fromFrame,
    ],
  ),
  nativePlaybackDestroyVoice: order('morvane-audio:native-playback-destroy-voice', about.voice),

  nativePlaybackSetVoiceOutputMatrix: order(
    'morvane-audio:native-playback-set-voice-output-matrix',
    about.outputMatrix,
  ),
  nativePlaybackSetVoiceEq: order('morvane-audio:native-playback-set-voice-eq', about.eq),
  nativePlaybackGetVoiceProcessorTelemetry: telemetryRequest(
    'morvane-audio:native-playback-get-voice-processor-telemetry',
    about.voice,
  ),
};
