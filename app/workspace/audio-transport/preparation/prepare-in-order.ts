import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import { MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES, sizeOfBeginning } from './preparation-plan';
import type { CueToPrepare, PreparedCues } from './prepared-cues';

/**
 * Readies the beginning of each cue that plays next, and then whole files, the first ones first. In
 * the room that is left it readies the beginnings of cues that a key, a pad or a time may start; what
 * is ready of those isn't asked for again. What was ready for others is given back.
 */
export type PrepareInOrder = (
  next: readonly CueToPrepare[],
  triggered: Iterable<CueToPrepare>,
  isPast: () => boolean,
) => Promise<void>;

/** The next cue is prepared by then, however slow the disk of the one before is. */
const LONGEST_WAIT_MS = 15_000;
/** As long as nothing plays that needs decoders, too. */
const AT_ONCE = 3;

export function createPrepareInOrder(
  services: Needs<'clock' | 'playback' | 'watchdogLog'>,
  prepared: PreparedCues,
): PrepareInOrder {
  function inTime(work: Promise<void>): Promise<void> {
    return new Promise<void>((resolve, reject) => {
      const stopWaiting = services.clock.after(LONGEST_WAIT_MS, resolve);
      work.finally(stopWaiting).then(resolve, reject);
    });
  }

  function giveBackOthers(held: readonly CueToPrepare[], whole: readonly CueToPrepare[]): void {
    const heldKeys = keysOf(held);
    const wholeKeys = keysOf(whole);
    for (const one of prepared.all) {
      if (!heldKeys.has(one.key)) prepared.drop(one);
      else if (one.isWhole && !wholeKeys.has(one.key)) prepared.shorten(one);
    }
  }

  return async (next, triggered, isPast) => {
    const { held, whole, beside } = fitIntoMemory(next, triggered);
    giveBackOthers([...held, ...beside], whole);
    let isFull = false;
    const isOver = () => isFull || isPast();
    /** Nothing is wrong with the file, and what comes later must not take the room either. */
    function checkRoom({ cue, key }: CueToPrepare, error: string): void {
      if (!/PREPARATION_MEMORY_LIMIT/i.test(error)) return;
      isFull = true;
      const details = { cueId: cue.id, key };
      services.watchdogLog('native-audio-background-memory-pressure-neutralized', details);
    }
    async function readyBeginnings(cues: readonly CueToPrepare[]): Promise<void> {
      const waiting = [...cues];
      const readyOneByOne = async () => {
        for (let cue = waiting.shift(); cue && !isOver(); cue = waiting.shift()) {
          const one = prepared.hold(cue);
          await inTime(one.settled);
          checkRoom(cue, one.error);
          if (isFull && one.state === 'failed') prepared.drop(one);
        }
      };
      const atOnce = services.playback.activeCues().length > 0 ? 1 : AT_ONCE;
      await Promise.all(Array.from({ length: atOnce }, readyOneByOne));
    }
    await readyBeginnings(held);
    for (const cue of whole) {
      if (isOver()) return;
      // Its beginning is ready, and tells when the file can't be read.
      await inTime(prepared.complete(cue)).catch((error) => checkRoom(cue, errorText(error)));
    }
    await readyBeginnings(beside.filter((cue) => !prepared.isUpToDate(cue)));
  };
}

/** Sound that plays needs room as well, so the main process isn't asked for all that it can hold. */
function fitIntoMemory(next: readonly CueToPrepare[], triggered: Iterable<CueToPrepare>) {
  let bytes = 0;
  const fits = (more: number) => {
    const isRoom = bytes + more <= MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES;
    if (isRoom) bytes += more;
    return isRoom;
  };
  const held = next.filter((cue) => fits(sizeOfBeginning(cue)));
  const whole = held.filter((cue) => cue.whole && fits(cue.plan.estimatedDecodedBytes));
  const beside: CueToPrepare[] = [];
  const known = keysOf(next);
  for (const cue of triggered) {
    if (known.has(cue.key)) continue;
    if (!fits(sizeOfBeginning(cue))) break;
    known.add(cue.key);
    beside.push(cue);
  }
  return { held, whole, beside };
}

function keysOf(cues: readonly CueToPrepare[]): Set<string> {
  return new Set(cues.map(({ key }) => key));
}
