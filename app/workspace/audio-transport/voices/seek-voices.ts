import type { Clock } from '../../../morvane-core/clock';
import { errorText } from '../../../morvane-core/error-text';
import type { MediaPlace } from '..';
import type { Holdings } from '../holdings';
import type { LongAudio } from './long-audio';
import type { VoiceRequests } from './voice-requests';
import { change } from './voice-state';
import type { CueVoice, Entry, Voices } from './voices';

interface Parts {
  clock: Clock;
  voices: Voices;
  requests: VoiceRequests;
  longAudio: LongAudio;
  /** Playback's clock goes on from this second. */
  setClock(voice: CueVoice, seconds: number): void;
  /** The voice is where it should be. */
  goOn(voice: CueVoice): void;
  /** For the diagnostic log. */
  note(voice: CueVoice, event: string, more?: object): void;
}

/** A voice that is to be moved, and plays on where it is until then. */
interface Jump {
  voice: CueVoice;
  entry: Entry;
  stay: Holdings;
  /** Resolves when the sound of the new place is there; with false when it can't be had. */
  brought: Promise<boolean>;
}

/** A voice whose sound takes longer doesn't hold up the others. */
const LONGEST_WAIT_MS = 2000;

/** Moves voices together: see `seek` in `Transport`. */
export function createSeekVoices({
  clock,
  voices,
  requests,
  longAudio,
  setClock,
  goOn,
  note,
}: Parts): (places: readonly MediaPlace[], asTheyMove?: () => void) => Promise<void> {
  function begin({ active, seconds }: MediaPlace): Jump[] {
    const voice = voices.get(active);
    if (!voice) return [];
    voice.endTimer();
    voice.leave();
    voice.state = change(voice.state, { sought: true });
    const { stay } = voice;
    const entry = voice.entryAt(seconds);
    const brought = longAudio.bring(voice, entry).then(
      () => true,
      (error) => {
        if (!stay.ended)
          note(voice, 'global-playback-seek-failed', { seconds, error: errorText(error) });
        return false;
      },
    );
    return [{ voice, entry, stay, brought }];
  }

  /** Waits for the sound of the new places. Answers whether any of it is there. */
  function waitFor(jumps: readonly Jump[]): Promise<boolean> {
    return new Promise((resolve) => {
      let awaited = jumps.length;
      let isAnyThere = false;
      let isLate = false;
      const look = () => {
        if (awaited > 0 && !(isLate && isAnyThere)) return;
        stopWaiting();
        resolve(isAnyThere);
      };
      const stopWaiting = clock.after(LONGEST_WAIT_MS, () => {
        isLate = true;
        look();
      });
      for (const { brought } of jumps) {
        brought.then((isThere) => {
          awaited -= 1;
          isAnyThere ||= isThere;
          look();
        });
      }
    });
  }

  /** What is silent only because it was on its way sounds from now on. */
  function arrive(voice: CueVoice): { starts: boolean } {
    const { plays } = voice.state;
    voice.state = change(voice.state, { sought: false });
    return { starts: voice.state.plays && !plays };
  }

  function move(jumps: readonly Jump[]): Promise<void> {
    const moves = jumps.map(({ voice, entry }) => {
      Object.assign(voice, entry, { lastPlace: null });
      const { passes, startSeconds: seconds } = entry;
      return { voice, passes, seconds, ...arrive(voice) };
    });
    const moved = requests.move(moves);
    for (const { voice, seconds } of moves) setClock(voice, seconds);
    return moved;
  }

  /** No voice could be brought to its new place, so each goes on where it is. */
  function stay(jumps: readonly Jump[]): Promise<void> {
    return requests.start(jumps.flatMap(({ voice }) => (arrive(voice).starts ? voice : [])));
  }

  return async (places, asTheyMove) => {
    const sought = places.flatMap(begin);
    const isAnyThere = sought.length === 0 || (await waitFor(sought));
    const jumps = sought.filter(({ stay }) => !stay.ended);
    const done = isAnyThere ? move(jumps) : stay(jumps);
    asTheyMove?.();
    const isMoved = await done.then(
      () => isAnyThere,
      () => false,
    );
    await Promise.all(
      jumps.map(async ({ voice, entry, stay, brought }) => {
        const { startSeconds } = entry;
        const seconds = isMoved
          ? startSeconds
          : await requests.position(voice).catch(() => startSeconds);
        if (stay.ended) return;
        if (isMoved) note(voice, 'native-voice-seeked', { seconds });
        else setClock(voice, seconds);
        goOn(voice);
        await brought;
        if (!stay.ended) longAudio.follow(voice);
      }),
    );
  };
}
