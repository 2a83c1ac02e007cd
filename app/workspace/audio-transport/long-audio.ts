import { errorText } from '../../morvane-core/error-text';
import type { Needs } from '../services';
import { getDurationSeconds } from '../show-model';
import { Holdings } from './holdings';
import { MORVANE_NATIVE_HYBRID_CHUNK_SECONDS, toWholeFrames } from './preparation-plan';
import type { Patience, Preparations, PreparedSound, WantedSound } from './preparations';
import {
  alignChunkSeamByOverlap,
  MORVANE_CHUNK_SEAM_OVERLAP_SECONDS,
  MORVANE_CHUNK_SEAM_SEARCH_SECONDS,
  type Samples,
  seamTailFrames,
} from './seam';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/** Feeds voices whose files are too long to be held whole, and moves any voice within its media. */
export interface LongAudio {
  /** Plays on behind the beginning that the voice already holds. */
  feed(voice: CueVoice, wanted: LongSound, beginning: PreparedSound): Promise<void>;
  /** To a second of the media. Of several moves the latest counts. */
  move(voice: CueVoice, seconds: number): Promise<void>;
  /** Has the sound at Loop In ready when the cycle ends, so many seconds from now. */
  prepareLoop(voice: CueVoice, loopIn: number, secondsLeft: number): () => void;
}

/** A file of which a beginning was prepared. */
export type LongSound = WantedSound & Required<Pick<WantedSound, 'range'>>;

interface Feed {
  wanted: LongSound;
  /** The second of the media up to which the voice has sound. */
  untilSeconds: number;
  /** Where the next piece begins in the file: later than that by what a seam has cut. */
  nextSeconds: number;
  /** The last frames of a beginning that another decoder made; else the next piece joins by itself. */
  tail: Samples | null;
  /** The file's end is reached. */
  complete: boolean;
  endTimer: () => void;
}

/** The next piece is fetched when less than this is left. */
const LEAST_AHEAD_SECONDS = MORVANE_NATIVE_HYBRID_CHUNK_SECONDS;
/** With less than this left, no moment may be lost. */
const URGENT_SECONDS = 5;
const RETRY_MS = 750;
const LOOP_READY_SECONDS = 5;

export function createLongAudio(
  services: Needs<'clock' | 'log' | 'watchdogLog'>,
  preparations: Preparations,
  requests: VoiceRequests,
  /** The end of the voice's sound is known now. */
  onEnd: (voice: CueVoice, atSeconds: number) => void,
): LongAudio {
  const { clock } = services;
  const feeds = new WeakMap<CueVoice, Feed>();

  function later(voice: CueVoice, feed: Feed, ms: number): void {
    feed.endTimer();
    if (!voice.holdings.ended) feed.endTimer = clock.after(ms, () => refill(voice, feed));
  }

  async function refill(voice: CueVoice, feed: Feed): Promise<void> {
    const { moves } = voice;
    const isPast = () => voice.moves !== moves || voice.holdings.ended;
    let position = voice.offsetSeconds;
    try {
      position = await requests.position(voice);
      if (isPast() || feed.complete) return;
      const ahead = feed.untilSeconds - position;
      if (ahead > LEAST_AHEAD_SECONDS) {
        return later(voice, feed, Math.max(RETRY_MS, (ahead - LEAST_AHEAD_SECONDS) * 1000));
      }
      await addRange(voice, feed, isPast, { isForLater: ahead > URGENT_SECONDS });
      if (!isPast()) later(voice, feed, 0);
    } catch (error) {
      if (isPast()) return;
      services.watchdogLog('chunked-long-audio-range-append-failed', {
        cueId: voice.active.cue.id,
        startSeconds: feed.untilSeconds,
        error: errorText(error),
      });
      const mayYetCome = /PREPARED_AUDIO_NOT_READY|PREPARATION_MEMORY_LIMIT/.test(errorText(error));
      if (mayYetCome || position < feed.untilSeconds) return later(voice, feed, RETRY_MS);
      complete(voice, feed, errorText(error));
      onEnd(voice, position);
    }
  }

  async function addRange(
    voice: CueVoice,
    feed: Feed,
    isPast: () => boolean,
    patience: Patience,
  ): Promise<void> {
    const { wanted, untilSeconds, nextSeconds, tail } = feed;
    const overlap = tail ? Math.min(MORVANE_CHUNK_SEAM_OVERLAP_SECONDS, nextSeconds) : 0;
    const range = {
      startSeconds: nextSeconds - overlap,
      seconds: MORVANE_NATIVE_HYBRID_CHUNK_SECONDS + overlap,
    };
    // One decoder goes on through the file: starting one costs more than a piece does.
    const sound = await preparations.take(
      { ...wanted, range, stream: voice.stream },
      voice.holdings,
      patience,
    );
    try {
      const first = tail ? await cutBehind(tail, sound, overlap) : 0;
      const frames = Math.max(0, sound.frameCount - first);
      const last = sound.frameCount < Math.floor(range.seconds * sound.sampleRate);
      if (isPast()) return;

      // Whoever moves the sound meanwhile must know of these frames.
      feed.tail = null;
      feed.nextSeconds += MORVANE_NATIVE_HYBRID_CHUNK_SECONDS;
      feed.untilSeconds += frames / sound.sampleRate;
      try {
        await requests.append(voice, sound, { first, frames, last });
      } catch (error) {
        Object.assign(feed, { tail, nextSeconds, untilSeconds });
        throw error;
      }
      if (!last || feeds.get(voice) !== feed) return;
      complete(voice, feed, 'its file breaks off.');
      const position = await requests.position(voice);
      if (!isPast()) onEnd(voice, position);
    } finally {
      sound.release();
    }
  }

  /** `why` is for the operator, when more was to come. */
  function complete(voice: CueVoice, feed: Feed, why: string): void {
    const { cue } = voice.active;
    feed.complete = true;
    voice.endSeconds = feed.untilSeconds;
    if (getDurationSeconds(cue) - feed.untilSeconds > 1) {
      services.log(`Cue ${cue.number} ends early: ${why}`);
    }
  }

  async function begin(voice: CueVoice, wanted: LongSound, beginning: PreparedSound) {
    const { sampleRate, frameCount } = beginning;
    const feed = feeds.get(voice);
    feed?.endTimer();
    const untilSeconds = wanted.range.startSeconds + frameCount / sampleRate;
    const next: Feed = {
      wanted,
      untilSeconds,
      nextSeconds: untilSeconds,
      tail: wanted.stream ? null : await tailOf(beginning),
      complete: false,
      endTimer: () => {},
    };
    if (!feed) voice.holdings.own(() => feeds.get(voice)?.endTimer());
    feeds.set(voice, next);
    later(voice, next, 0);
  }

  async function reload(voice: CueVoice, { wanted }: Feed, seconds: number): Promise<void> {
    const { moves } = voice;
    const next = from(wanted, seconds);
    const sound = await preparations.take(next, voice.holdings);
    try {
      if (voice.moves !== moves) return;
      await requests.load(voice, sound);
      voice.offsetSeconds = next.range.startSeconds;
      if (voice.sounds) await requests.start([voice]);
      if (voice.moves === moves) await begin(voice, next, sound);
    } finally {
      sound.release();
    }
  }

  return {
    feed: begin,

    async move(voice, seconds) {
      voice.moves += 1;
      const { moves } = voice;
      const feed = feeds.get(voice);
      if (!feed) return requests.seek(voice, seconds);
      if (seconds >= voice.offsetSeconds && seconds < feed.untilSeconds) {
        const isThere = await requests.seek(voice, seconds).then(
          () => true,
          () => false,
        );
        if (voice.moves !== moves || voice.holdings.ended) return;
        if (isThere) return later(voice, feed, 0);
      }
      try {
        await reload(voice, feed, seconds);
      } catch (error) {
        // It goes on where it was.
        if (voice.moves === moves) later(voice, feed, 0);
        throw error;
      }
    },

    prepareLoop(voice, loopIn, secondsLeft) {
      const feed = feeds.get(voice);
      if (!feed) return () => {};
      const holdings = new Holdings();
      const stopWaiting = clock.after((secondsLeft - LOOP_READY_SECONDS) * 1000, () => {
        // When it fails, the loop's turn tries again, and tells.
        preparations.ready(from(feed.wanted, loopIn), holdings).catch(() => {});
      });
      return voice.holdings.own(() => {
        stopWaiting();
        holdings.end();
      });
    },
  };
}

/** The same of the file from another second on. */
function from(wanted: LongSound, seconds: number): LongSound {
  const startSeconds = toWholeFrames(seconds, wanted.sampleRate);
  return { ...wanted, range: { startSeconds, seconds: wanted.range.seconds } };
}

/** What the next piece is compared with. */
async function tailOf(sound: PreparedSound): Promise<Samples> {
  const count = seamTailFrames(sound.sampleRate, sound.frameCount);
  return { pcm: await sound.read(sound.frameCount - count, count), channels: sound.channels };
}

async function cutBehind(tail: Samples, sound: PreparedSound, overlap: number): Promise<number> {
  const expected = Math.round(overlap * sound.sampleRate);
  const search = Math.round(MORVANE_CHUNK_SEAM_SEARCH_SECONDS * sound.sampleRate);
  const pcm = await sound.read(0, expected + search);
  return alignChunkSeamByOverlap(tail, { pcm, channels: sound.channels }, expected, search);
}
