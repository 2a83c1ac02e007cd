/*
 * Turns what a page sends about voices into calls of the ASIO module. Each row of `operations`
 * names a module function, a reader that puts the untyped arguments in shape, and the words for
 * its failures; `createAsioVoices` makes one method of each row. Leased sound is resolved and the
 * arguments are read inside the `AsioCall`, so an error there becomes an answer just as one from
 * the module does.
 */
import { finite, number, text } from '../../bridge/arguments';
import type { AsioStatus } from '../../bridge/requests/audio-devices';
import {
  LEVEL_RAMP_MS,
  type VoicePosition,
  type VoiceTelemetry,
} from '../../bridge/requests/voices';
import { readFrame } from '../../morvane-core/sound/passes';
import { type AnyAsioModule, type AsioCall, type FailureWords, failureWords } from './asio-call';
import { type LeasedPcm, withLeasedPcm } from './leased-pcm';

/** The voices in the ASIO stream. Whatever happens, each operation answers. */
export interface AsioVoices {
  /** Makes a voice with this id, and gives it its first sound. */
  enqueueCueAudio: Operation;
  /**
   * Takes the arguments of `enqueueCueAudio` without `armPaused`.
   */
  appendCueAudio: Operation;
  /** Starts armed voices, all on the same frame. */
  releaseVoiceGroup: Operation;
  setVoiceOutputMatrix: Operation;
  setVoiceEq: Operation;
  /**
   * A failure carries an empty `bins`, so readers find the list either way.
   */
  getVoiceProcessorTelemetry: Operation<VoiceTelemetry>;
  pauseCueAudio: Operation;
  resumeCueAudio: Operation;
  seekCueAudio: Operation;
  /**
   * A failure says `found: false`.
   */
  getCueAudioPosition: Operation<VoicePosition>;
  removeCueAudio: Operation;
}

type Operation<Reply = AsioStatus> = (...sent: unknown[]) => Reply;

export function createAsioVoices(call: AsioCall, leasedPcm: LeasedPcm): AsioVoices {
  // The first argument goes through `withLeasedPcm` for each operation, also where it is a voice
  // id. Fields of the module's answer replace `backend` and `phase` if they have the same name.
  const voices = Object.entries(operations).map(([name, { calls, read, words }]) => [
    name,
    (first: unknown, ...others: unknown[]) => ({
      backend: 'asio',
      phase: 'ASIO cue voices',
      ...call(calls, words, () => read(withLeasedPcm(first, leasedPcm), ...others)),
    }),
  ]);
  // The result isn't checked against `AsioVoices`. The names are right because `operations` must
  // have a row for each of them.
  return Object.fromEntries(voices);
}

interface Row {
  calls: VoiceOperation;
  /** What a page sent, as the module takes it. */
  read(...sent: unknown[]): Parameters<AnyAsioModule[VoiceOperation]>;
  /**
   * From `seek_asio_voice` come the statuses `seek_asio_voice_unavailable` and
   * `seek_asio_voice_exception`.
   */
  words: FailureWords;
}

/**
 * Chosen by name: `Asio` must be followed at once by `Cue` or `Voice`, so `openAsioControlPanel`
 * is left out.
 */
type VoiceOperation = Extract<keyof AnyAsioModule, `${string}Asio${'Cue' | 'Voice'}${string}`>;

/**
 * Ties the reader to the arguments of the one function it serves, which `Row` alone can't do.
 */
const row = <Name extends VoiceOperation>(
  calls: Name,
  read: (...sent: unknown[]) => Parameters<AnyAsioModule[Name]>,
  words: FailureWords,
): Row => ({ calls, read, words });

const voice = (voiceId: unknown): [string] => [text(voiceId)];
/**
 * Anything but an array counts as empty, so a group release without a list names no voices.
 */
const list = (given: unknown) => (Array.isArray(given) ? given : []);

/**
 * A flag left out means different things: `finalized !== false` makes it true when enqueueing,
 * `Boolean(finalize)` makes it false when appending. The sound is passed on as it is, since the
 * cast converts nothing.
 */
const operations: Record<keyof AsioVoices, Row> = {
  enqueueCueAudio: row(
    'enqueueAsioCueAudio',
    (pcm, channels, voiceId, armPaused, finalized, fromFrame) => [
      pcm as Float32Array,
      number(channels, 2),
      text(voiceId),
      Boolean(armPaused),
      finalized !== false,
      readFrame(fromFrame),
    ],
    failureWords('enqueue_cue_audio', 'cue PCM enqueue'),
  ),
  appendCueAudio: row(
    'appendAsioCueAudio',
    (pcm, channels, voiceId, finalize, fromFrame) => [
      pcm as Float32Array,
      number(channels, 2),
      text(voiceId),
      Boolean(finalize),
      readFrame(fromFrame),
    ],
    failureWords('append_cue_audio', 'rolling PCM append'),
  ),
  releaseVoiceGroup: row(
    'releaseAsioVoiceGroup',
    (voiceIds) => [list(voiceIds).map(String)],
    failureWords('release_voice_group', 'voice group release'),
  ),
  setVoiceOutputMatrix: row(
    'setAsioVoiceOutputMatrix',
    (voiceId, left, right, rampMs) => [
      text(voiceId),
      list(left),
      list(right),
      finite(rampMs, LEVEL_RAMP_MS),
    ],
    failureWords('set_asio_voice_output_matrix', 'voice output matrix'),
  ),
  setVoiceEq: row(
    'setAsioVoiceEq',
    (voiceId, band) => [text(voiceId), band ?? {}],
    failureWords('set_asio_voice_eq', 'voice EQ'),
  ),
  getVoiceProcessorTelemetry: row('getAsioVoiceProcessorTelemetry', voice, {
    ...failureWords('processor_telemetry', 'processor telemetry'),
    more: { bins: [] },
  }),
  pauseCueAudio: row('pauseAsioCueAudio', voice, {
    ...failureWords('pause_asio_voice', 'voice pause'),
    threw: 'pause_asio_voice_failed',
  }),
  resumeCueAudio: row('resumeAsioCueAudio', voice, {
    ...failureWords('resume_asio_voice', 'voice resume'),
    threw: 'resume_asio_voice_failed',
  }),
  seekCueAudio: row(
    'seekAsioCueAudio',
    (voiceId, seconds) => [text(voiceId), number(seconds, 0)],
    failureWords('seek_asio_voice', 'voice seek'),
  ),
  getCueAudioPosition: row('getAsioCueAudioPosition', voice, {
    ...failureWords('asio_voice_position', 'voice position'),
    more: { found: false },
  }),
  removeCueAudio: row(
    'removeAsioCueAudio',
    voice,
    failureWords('remove_cue_audio', 'cue voice remove'),
  ),
};
