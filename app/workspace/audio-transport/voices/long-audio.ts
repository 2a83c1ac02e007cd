import type { Clock } from '../../../morvane-core/clock';
import { errorText } from '../../../morvane-core/error-text';
import {
  behindHeld,
  endOfStretch,
  enter,
  PASS_RATE,
  type Range,
  toFrame,
} from '../../../morvane-core/sound/passes';
import type { Needs } from '../../services';
import { asPlayed } from '../../show-model';
import type { MainDecoder, WantedSound } from '../preparation/main-decoder';
import { findMissingSound, type MissingSound } from '../preparation/missing-sound';
import { MORVANE_NATIVE_HYBRID_CHUNK_SECONDS } from '../preparation/whole-or-pieces';
import { tellEarlyEnd } from '../unheard';
import type { VoiceRequests } from './voice-requests';
import type { CueVoice, Entry } from './voices';

/**
 * Feeds voices that don't hold their whole file, since it is long or wasn't ready at GO. What will
 * be heard within the next half minute is there: also where a loop jumps back to, and what comes
 * behind it, since the operator may let it go at any time.
 */
export interface LongAudio {
  /** Goes on behind the beginning that the voice already holds. */
  feed(voice: CueVoice, wanted: WantedSound): void;
  /** Has the sound there with which the voice begins anew, before it is moved. */
  bring(voice: CueVoice, entry: Entry): Promise<void>;
  /** The cue's points have changed, or the voice was moved: other parts of the file come next. */
  follow(voice: CueVoice): void;
}

interface Feed {
  wanted: WantedSound;
  /** Between two looks at what the voice lacks. */
  rest: Rest;
}

const PIECE = toFrame(MORVANE_NATIVE_HYBRID_CHUNK_SECONDS);
/** What will be heard within this time is fetched now. */
const AHEAD = PIECE;
/** Sound that is heard sooner is asked for more often while it is decoded. */
const URGENT = toFrame(5);
/** The more is asked for, the later it is there. */
const SHORTEST_PIECE = toFrame(10);
/** A decoder that stands still for so long is replaced; later when its piece isn't heard before. */
const LONGEST_WAIT_MS = 12_000;
const RETRY_MS = 750;
/** No look is of use before `follow` is called. */
const UNTIL_FOLLOWED = Number.POSITIVE_INFINITY;

export function createLongAudio(
  services: Needs<'clock' | 'log' | 'watchdogLog'>,
  decoder: MainDecoder,
  requests: VoiceRequests,
  /** The file of a voice ends where nobody may have known. */
  onEndFound: (voice: CueVoice) => void,
): LongAudio {
  const { clock } = services;
  const feeds = new WeakMap<CueVoice, Feed>();

  /** One look after the other, so that one piece is fetched at a time. */
  async function keepFed(voice: CueVoice, feed: Feed): Promise<void> {
    for (let pause = 0; !voice.holdings.ended; pause = await fetchNext(voice, feed)) {
      await feed.rest.take(pause);
    }
  }

  /** Fetches what is missing and heard soon. Answers after how many ms to look again. */
  async function fetchNext(voice: CueVoice, feed: Feed): Promise<number> {
    const { stay, state } = voice;
    // Pieces for the place that a voice leaves would drive out those that it needs at the next.
    if (state.sought || stay.ended) return UNTIL_FOLLOWED;
    let missing: MissingSound | null = null;
    try {
      const place = await requests.place(voice);
      if (stay.ended) return UNTIL_FOLLOWED;
      missing = findMissingSound(voice.passes, place, 2 * AHEAD);
      const wait = ((missing?.after ?? 2 * AHEAD) - AHEAD) / PASS_RATE;
      if (!missing || wait > 0) return Math.max(RETRY_MS, wait * 1000);
      const { from, to, after } = missing;
      const frames = Math.min(PIECE, Math.max(SHORTEST_PIECE, after));
      await fetchPiece(voice, feed, { from, to: Math.min(to, from + frames) }, after);
      return stay.ended ? UNTIL_FOLLOWED : 0;
    } catch (error) {
      return stay.ended ? UNTIL_FOLLOWED : tryAgainOrEnd(voice, missing, errorText(error));
    }
  }

  /** A piece didn't come. Answers after how many ms to look again. */
  async function tryAgainOrEnd(
    voice: CueVoice,
    missing: MissingSound | null,
    error: string,
  ): Promise<number> {
    services.watchdogLog('chunked-long-audio-range-append-failed', {
      cueId: voice.active.cue.id,
      startSeconds: missing && missing.from / PASS_RATE,
      error,
    });
    const mayYetCome = /PREPARED_AUDIO_NOT_READY|PREPARATION_MEMORY_LIMIT/.test(error);
    if (!missing || mayYetCome) return RETRY_MS;
    // A drive may be plugged in again for as long as something of its file is there to be heard.
    const left = (missing.after / PASS_RATE) * 1000;
    if (left > 0) return Math.min(RETRY_MS, left);
    tellEarlyEnd(services, asPlayed(voice.active), missing.from, error);
    await requests.close(voice, missing.from).catch(() => {});
    onEndFound(voice);
    return UNTIL_FOLLOWED;
  }

  async function fetchPiece(
    voice: CueVoice,
    { wanted }: Feed,
    { from, to }: Range,
    /** After so many frames the piece is heard. */
    after: number,
  ): Promise<void> {
    const { stay } = voice;
    const frames = to - from;
    const range = { startSeconds: from / PASS_RATE, seconds: frames / PASS_RATE };
    // One decoder goes on through the file: starting one costs more than a piece does.
    const sound = await decoder.take({ ...wanted, range, stream: voice.stream }, stay, {
      isForLater: after > URGENT,
      timeoutMs: Math.max(LONGEST_WAIT_MS, (after / PASS_RATE) * 1000),
    });
    try {
      if (stay.ended) return;
      const last = sound.frameCount < frames;
      await requests.append(voice, sound, { from, last });
      if (!last) return;
      tellEarlyEnd(services, asPlayed(voice.active), from + sound.frameCount);
      onEndFound(voice);
    } finally {
      sound.letGo();
    }
  }

  return {
    feed(voice, wanted) {
      const feed = { wanted, rest: createRest(clock) };
      feeds.set(voice, feed);
      voice.holdings.own(feed.rest.end);
      keepFed(voice, feed);
    },

    async bring(voice, { passes, startSeconds }) {
      const feed = feeds.get(voice);
      if (!feed) return;
      const { stay } = voice;
      const { frame, stretch } = enter(passes, toFrame(startSeconds));
      const { held, fileEnd } = await requests.place(voice);
      const end = endOfStretch(passes, stretch, fileEnd ?? Number.POSITIVE_INFINITY);
      if (stay.ended || behindHeld(held, frame) >= Math.min(frame + URGENT, end)) return;
      await fetchPiece(voice, feed, { from: frame, to: frame + SHORTEST_PIECE }, 0);
    },

    follow(voice) {
      feeds.get(voice)?.rest.end();
    },
  };
}

/** The time between two looks, which somebody may cut short. */
interface Rest {
  take(ms: number): Promise<void>;
  /** Ends the rest that is being taken, or else leaves out the next one. */
  end(): void;
}

function createRest(clock: Clock): Rest {
  let isLeftOut = false;
  let endNow: (() => void) | null = null;
  return {
    async take(ms) {
      if (!isLeftOut) {
        await new Promise<void>((resolve) => {
          const endTimer = clock.after(ms, resolve);
          endNow = () => {
            endTimer();
            resolve();
          };
        });
      }
      endNow = null;
      isLeftOut = false;
    },
    end() {
      if (endNow) endNow();
      else isLeftOut = true;
    },
  };
}
