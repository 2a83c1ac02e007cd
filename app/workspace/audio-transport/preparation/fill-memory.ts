import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import type { HeldCues, WantedCue } from './held-cues';
import { MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES, sizeOfBeginning } from './whole-or-pieces';

/**
 * Readies the beginning of each cue that plays next, and then whole files, the first ones first. In
 * the room that is left it readies the beginnings of cues that a key, a pad or a time may start,
 * unless they are ready. What was ready for other cues is given back.
 */
export type FillMemory = (
  next: readonly WantedCue[],
  triggered: Iterable<WantedCue>,
  isPast: () => boolean,
) => Promise<void>;

/** After this time it is the next cue's turn, however slow the disk of the one before is. */
const LONGEST_WAIT_MS = 15_000;
/** So many beginnings are decoded at once, as long as nothing plays that needs decoders, too. */
const AT_ONCE = 3;

export function createFillMemory(
  services: Needs<'clock' | 'playback' | 'watchdogLog'>,
  heldCues: HeldCues,
): FillMemory {
  function inTime(work: Promise<void>): Promise<void> {
    return new Promise<void>((resolve, reject) => {
      const stopWaiting = services.clock.after(LONGEST_WAIT_MS, resolve);
      work.finally(stopWaiting).then(resolve, reject);
    });
  }

  function giveBackOthers(wanted: readonly WantedCue[], whole: readonly WantedCue[]): void {
    const wantedKeys = keysOf(wanted);
    const wholeKeys = keysOf(whole);
    for (const one of heldCues.all) {
      if (!wantedKeys.has(one.key)) heldCues.drop(one);
      else if (one.isWhole && !wholeKeys.has(one.key)) heldCues.shorten(one);
    }
  }

  return async (next, triggered, isPast) => {
    const { beginnings, whole, beside } = fitIntoMemory(next, triggered);
    giveBackOthers([...beginnings, ...beside], whole);
    let isFull = false;
    const isOver = () => isFull || isPast();
    /**
     * When memory is full, nothing is wrong with the file, and later cues must not take the room.
     */
    function checkRoom({ cue, key }: WantedCue, error: string): void {
      if (!/PREPARATION_MEMORY_LIMIT/i.test(error)) return;
      isFull = true;
      const details = { cueId: cue.id, key };
      services.watchdogLog('native-audio-background-memory-pressure-neutralized', details);
    }
    async function readyBeginnings(cues: readonly WantedCue[]): Promise<void> {
      const waiting = [...cues];
      const readyOneByOne = async () => {
        for (let cue = waiting.shift(); cue && !isOver(); cue = waiting.shift()) {
          const one = heldCues.hold(cue);
          await inTime(one.settled);
          checkRoom(cue, one.error);
          if (isFull && one.state === 'failed') heldCues.drop(one);
        }
      };
      const atOnce = services.playback.activeCues().length > 0 ? 1 : AT_ONCE;
      await Promise.all(Array.from({ length: atOnce }, readyOneByOne));
    }
    await readyBeginnings(beginnings);
    for (const cue of whole) {
      if (isOver()) return;
      // When the file can't be read, its beginning has failed, and the operator knows.
      await inTime(heldCues.complete(cue)).catch((error) => checkRoom(cue, errorText(error)));
    }
    await readyBeginnings(beside.filter((cue) => !heldCues.isUpToDate(cue)));
  };
}

/** Sound that plays needs room as well, so the main process isn't asked for all that it can hold. */
function fitIntoMemory(next: readonly WantedCue[], triggered: Iterable<WantedCue>) {
  let bytes = 0;
  const fits = (more: number) => {
    const isRoom = bytes + more <= MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES;
    if (isRoom) bytes += more;
    return isRoom;
  };
  const beginnings = next.filter((cue) => fits(sizeOfBeginning(cue)));
  const whole = beginnings.filter((cue) => cue.whole && fits(cue.plan.estimatedDecodedBytes));
  const beside: WantedCue[] = [];
  const known = keysOf(next);
  for (const cue of triggered) {
    if (known.has(cue.key)) continue;
    if (!fits(sizeOfBeginning(cue))) break;
    known.add(cue.key);
    beside.push(cue);
  }
  return { beginnings, whole, beside };
}

function keysOf(cues: readonly WantedCue[]): Set<string> {
  return new Set(cues.map(({ key }) => key));
}
