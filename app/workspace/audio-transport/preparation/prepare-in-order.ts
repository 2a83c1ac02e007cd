import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import { MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES, sizeOf } from './preparation-plan';
import type { CueToPrepare, PreparedCues } from './prepared-cues';

/**
 * Readies the beginning of each of these cues, and then whole files, the first ones first. What was
 * ready for others is given back.
 */
export type PrepareInOrder = (
  cues: readonly CueToPrepare[],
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

  return async (cues, isPast) => {
    const { held, whole } = fitIntoMemory(cues);
    for (const one of prepared.all) {
      const has = (some: readonly CueToPrepare[]) => some.some(({ key }) => key === one.key);
      if (!has(held) || (one.isWhole && !has(whole))) prepared.drop(one);
    }

    let isFull = false;
    const isOver = () => isFull || isPast();
    /** Nothing is wrong with the file, and what comes later must not take the room either. */
    function checkRoom({ cue, key }: CueToPrepare, error: string): void {
      if (!/PREPARATION_MEMORY_LIMIT/i.test(error)) return;
      isFull = true;
      const details = { cueId: cue.id, key };
      services.watchdogLog('native-audio-background-memory-pressure-neutralized', details);
    }

    const waiting = [...held];
    async function readyBeginnings(): Promise<void> {
      for (let cue = waiting.shift(); cue && !isOver(); cue = waiting.shift()) {
        const one = prepared.hold(cue);
        await inTime(one.settled);
        checkRoom(cue, one.error);
        if (isFull && one.state === 'failed') prepared.drop(one);
      }
    }
    const atOnce = services.playback.activeCues().length > 0 ? 1 : AT_ONCE;
    await Promise.all(Array.from({ length: atOnce }, readyBeginnings));
    for (const cue of whole) {
      if (isOver()) return;
      // Its beginning is ready, and tells when the file can't be read.
      await inTime(prepared.complete(cue)).catch((error) => checkRoom(cue, errorText(error)));
    }
  };
}

/** Sound that plays needs room as well, so the main process isn't asked for all that it can hold. */
function fitIntoMemory(cues: readonly CueToPrepare[]) {
  let bytes = 0;
  const fits = (more: number) => {
    const isRoom = bytes + more <= MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES;
    if (isRoom) bytes += more;
    return isRoom;
  };
  const held = cues.filter(({ beginning }) => fits(sizeOf(beginning)));
  const whole = held.filter((cue) => cue.whole && fits(cue.plan.estimatedDecodedBytes));
  return { held, whole };
}
