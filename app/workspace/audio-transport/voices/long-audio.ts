import { errorText } from '../../../morvane-core/error-text';
import { PASS_RATE, type Range, toFrame } from '../../../morvane-core/sound/passes';
import type { Needs } from '../../services';
import { findMissingSound, type MissingSound } from '../preparation/missing-sound';
import { MORVANE_NATIVE_HYBRID_CHUNK_SECONDS } from '../preparation/preparation-plan';
import type { Patience, Preparations, WantedSound } from '../preparation/preparations';
import { tellEarlyEnd } from '../unheard';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice } from './voices';

/**
 * Feeds voices that don't hold their whole file, since it is long or wasn't ready at GO. What will
 * be heard within the next half minute is there: also where a loop jumps back to, and what comes
 * behind it, since the operator may let it go at any time.
 */
export interface LongAudio {
  /** Goes on behind the beginning that the voice already holds. */
  feed(voice: CueVoice, wanted: LongSound): void;
  /** Has the sound at this second of the media there, before the voice is moved to it. */
  bring(voice: CueVoice, seconds: number): Promise<void>;
  /** The cue's points have changed, or the voice was moved: other parts of the file come next. */
  follow(voice: CueVoice): void;
}

/** A file of which only the part was prepared with which the cue begins. */
export type LongSound = WantedSound & Required<Pick<WantedSound, 'range'>>;

interface Feed {
  wanted: LongSound;
  endTimer: () => void;
  /** One piece is fetched at a time; when more is asked for meanwhile, that comes afterwards. */
  state: 'resting' | 'fetching' | 'asked again';
}

const PIECE = toFrame(MORVANE_NATIVE_HYBRID_CHUNK_SECONDS);
/** What will be heard within this time is fetched now. */
const AHEAD = PIECE;
/** Sound that is heard sooner is asked for more often while it is decoded. */
const URGENT = toFrame(5);
const RETRY_MS = 750;

export function createLongAudio(
  services: Needs<'clock' | 'log' | 'watchdogLog'>,
  preparations: Preparations,
  requests: VoiceRequests,
): LongAudio {
  const { clock } = services;
  const feeds = new WeakMap<CueVoice, Feed>();

  function later(voice: CueVoice, feed: Feed, ms: number): void {
    feed.endTimer();
    if (!voice.holdings.ended) feed.endTimer = clock.after(ms, () => refillInTurn(voice, feed));
  }

  async function refillInTurn(voice: CueVoice, feed: Feed): Promise<void> {
    if (feed.state !== 'resting') {
      feed.state = 'asked again';
      return;
    }
    feed.state = 'fetching';
    await refill(voice, feed);
    const isAsked = (feed.state as Feed['state']) === 'asked again';
    feed.state = 'resting';
    if (isAsked) later(voice, feed, 0);
  }

  async function refill(voice: CueVoice, feed: Feed): Promise<void> {
    const { moves } = voice;
    const isPast = () => voice.moves !== moves || voice.holdings.ended;
    let missing: MissingSound | null = null;
    try {
      const place = await requests.place(voice);
      if (isPast()) return;
      missing = findMissingSound(voice.passes, place, 2 * AHEAD);
      const wait = ((missing?.after ?? 2 * AHEAD) - AHEAD) / PASS_RATE;
      if (!missing || wait > 0) return later(voice, feed, Math.max(RETRY_MS, wait * 1000));
      await fetchPiece(voice, feed, missing, isPast, { isForLater: missing.after > URGENT });
      if (!isPast()) later(voice, feed, 0);
    } catch (error) {
      if (isPast()) return;
      services.watchdogLog('chunked-long-audio-range-append-failed', {
        cueId: voice.active.cue.id,
        startSeconds: missing && missing.from / PASS_RATE,
        error: errorText(error),
      });
      const mayYetCome = /PREPARED_AUDIO_NOT_READY|PREPARATION_MEMORY_LIMIT/.test(errorText(error));
      if (!missing || mayYetCome || missing.after > 0) return later(voice, feed, RETRY_MS);
      tellEarlyEnd(services, voice.active.cue, missing.from, errorText(error));
      requests.close(voice, missing.from).catch(() => {});
    }
  }

  async function fetchPiece(
    voice: CueVoice,
    { wanted }: Feed,
    { from, to }: Range,
    isPast: () => boolean,
    patience?: Patience,
  ): Promise<void> {
    const frames = Math.min(PIECE, to - from);
    const range = { startSeconds: from / PASS_RATE, seconds: frames / PASS_RATE };
    // One decoder goes on through the file: starting one costs more than a piece does.
    const sound = await preparations.take(
      { ...wanted, range, stream: voice.stream },
      voice.holdings,
      patience,
    );
    try {
      if (isPast()) return;
      const last = sound.frameCount < frames;
      await requests.append(voice, sound, { from, last });
      if (last) tellEarlyEnd(services, voice.active.cue, from + sound.frameCount);
    } finally {
      sound.release();
    }
  }

  return {
    feed(voice, wanted) {
      const feed: Feed = { wanted, endTimer: () => {}, state: 'resting' };
      feeds.set(voice, feed);
      voice.holdings.own(() => feed.endTimer());
      later(voice, feed, 0);
    },

    async bring(voice, seconds) {
      const feed = feeds.get(voice);
      if (!feed) return;
      // What is fetched for the place that the voice leaves would drive this out again.
      feed.endTimer();
      const { moves } = voice;
      const isPast = () => voice.moves !== moves || voice.holdings.ended;
      const from = toFrame(seconds);
      const { held, fileEnd } = await requests.place(voice);
      const isHeld = held.some((piece) => piece.from <= from && from < piece.to);
      if (isPast() || isHeld || (fileEnd !== null && from >= fileEnd)) return;
      const to = from + toFrame(feed.wanted.range.seconds);
      await fetchPiece(voice, feed, { from, to }, isPast);
    },

    follow(voice) {
      const feed = feeds.get(voice);
      if (feed) later(voice, feed, 0);
    },
  };
}
