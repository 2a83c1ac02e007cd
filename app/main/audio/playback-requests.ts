import type { Handlers, PageLoad } from '../../bridge/operations';
import type { consoleVoiceRequests } from '../../bridge/requests/console';
import { type MixerReply, refused, type streamRequests } from '../../bridge/requests/sound-stream';
import {
  LEVEL_RAMP_MS,
  type VoiceMove,
  type VoiceName,
  type voiceRequests,
} from '../../bridge/requests/voices';
import { clampSharedMixerLinearGain } from '../../morvane-core/sound/levels';
import { readFrame, readPasses, readSeconds } from '../../morvane-core/sound/passes';
import { type AudioEngine, type Move, voiceTelemetry } from '../../morvane-native/audio';
import { createPageHoldings } from '../page-holdings';
import { type LeasedPcm, readPcm } from './read-pcm';

type StreamAndVoices =
  keyof typeof streamRequests | keyof typeof voiceRequests | keyof typeof consoleVoiceRequests;

export type PlaybackRequests = ReturnType<typeof createPlaybackRequests>;

/** The output stream and its voices, for pages. What a page plays ends with it. */
export function createPlaybackRequests(engine: AudioEngine, leasedPcm: LeasedPcm) {
  const { stream, voices } = engine;
  const held = createPageHoldings<string>(voices.remove);
  const streams = createPageHoldings<'stream'>(() => {
    // Another page may still play.
    if (held.size === 0) engine.closeStream();
  });
  /** Voices that were loaded as test buffers, which are cleared together. */
  const tests = new Set<string>();

  function load(
    from: PageLoad,
    id: string,
    pcm: ReturnType<typeof readPcm>,
    how: Parameters<typeof voices.load>[2],
  ): MixerReply {
    if (typeof pcm === 'string') return refused(pcm);
    held.take(from, id);
    return reply(voices.load(id, pcm, how));
  }

  const setLevels = (
    id: VoiceName,
    left: readonly number[],
    right: readonly number[],
    rampMs = LEVEL_RAMP_MS,
  ) => reply(voices.setLevels(String(id), left.map(readGain), right.map(readGain), rampMs));

  const handlers = {
    nativePlaybackStatus: () => engine.status(),
    nativePlaybackOpen(from, deviceId) {
      streams.take(from, 'stream');
      const refusal = stream.open(deviceId);
      return { ...engine.status(), ...reply(refusal) };
    },
    nativePlaybackStart: () => reply(stream.start()),
    nativePlaybackStop: () => done(stream.stop),
    nativePlaybackClose: () => done(engine.closeStream),

    pauseVoices: (_from, ids) => reply(voices.pause(ids.map(String))),
    moveVoices: (_from, moves) => reply(voices.move(moves.map(readMove))),
    nativePlaybackReleaseVoiceGroup: (_from, ids: readonly VoiceName[]) =>
      reply(voices.start(ids.map(String))),
    nativePlaybackPauseVoice: (_from, id) => reply(voices.pause([String(id)])),
    nativePlaybackResumeVoice: (_from, id) => reply(voices.start([String(id)])),
    nativePlaybackSeekVoice: (_from, id, seconds) => reply(voices.seek(String(id), seconds)),
    nativePlaybackGetVoicePosition(_from, id) {
      const place = voices.place(String(id));
      if (!place) return { ...refused('This voice is not loaded.'), found: false };
      const { seconds: currentTime, duration } = place;
      return { ...reply(null), found: true, currentTime, duration, place };
    },

    nativePlaybackLoadStartupPcmBuffer(
      from,
      sent,
      rate,
      channels,
      frames,
      gain,
      voiceId,
      armed,
      first,
      last,
    ) {
      const id = String(voiceId);
      tests.delete(id);
      const pcm = readPcm(leasedPcm, sent, channels, frames, rate);
      return load(from, id, pcm, { gain, armed, from: readFrame(first), last });
    },
    // The gain of what is added would apply the level twice.
    nativePlaybackAppendPcmBuffer(_from, sent, rate, channels, frames, _gain, last, id, first) {
      const pcm = readPcm(leasedPcm, sent, channels, frames, rate);
      if (typeof pcm === 'string') return refused(pcm);
      return reply(voices.append(String(id), pcm, { from: readFrame(first), last }));
    },
    nativePlaybackDestroyVoice(_from, id) {
      held.forget(String(id));
      return done(() => voices.remove(String(id)));
    },
    nativePlaybackCleanupFinishedVoices: () => done(voices.removeFinished),
    nativePlaybackReleaseProjectResources() {
      engine.timecode.stopAll();
      return done(voices.removeAll);
    },

    nativePlaybackSetVoiceGain: (_from, id, gain) => setLevels(id, [gain], [0, gain]),
    nativePlaybackSetVoiceStereoGain: (_from, id, left, right) => setLevels(id, [left], [0, right]),
    nativePlaybackSetVoiceOutputMatrix: (_from, ...levels) => setLevels(...levels),
    nativePlaybackSetVoiceEq: (_from, id, band) => reply(voices.setEq(String(id), band)),
    nativePlaybackGetVoiceProcessorTelemetry: (_from, id) => voiceTelemetry(voices, String(id)),

    nativePlaybackLoadPcmTestBuffer(from, sent, rate, channels, frames, gain, voiceId) {
      const id = String(voiceId);
      tests.add(id);
      const pcm = readPcm(leasedPcm, sent, channels, frames, rate);
      const loaded = load(from, id, pcm, { gain, armed: false, last: true });
      const pcmWriterStatus = loaded.ok ? 'pcm-loaded' : loaded.status;
      return { ...loaded, pcmTestBufferLoaded: loaded.ok, pcmWriterStatus };
    },
    nativePlaybackClearPcmTestBuffer() {
      for (const id of tests) {
        held.forget(id);
        voices.remove(id);
      }
      return done(() => tests.clear());
    },
  } satisfies Pick<Handlers, StreamAndVoices>;

  return {
    handlers,
    /** The stream is this page's from now on. */
    takeStream: (from: PageLoad) => streams.take(from, 'stream'),
    pageGone(page: PageLoad): void {
      held.end(page);
      streams.end(page);
    },
  };
}

const reply = (refusal: string | null): MixerReply =>
  refusal === null ? { ok: true, status: 'ok' } : refused(refusal);

/** Carries out an order that can't be refused. */
function done(order: () => void): MixerReply {
  order();
  return reply(null);
}

function readMove({ voiceId, passes, seconds, starts }: VoiceMove): Move {
  return { id: String(voiceId), passes: readPasses(passes), seconds: readSeconds(seconds), starts };
}

const readGain = (gain: number) => clampSharedMixerLinearGain(gain, 0);
