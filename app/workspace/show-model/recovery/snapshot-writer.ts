import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import { inSteps, lengthOf, sendInPieces } from '../files/send-text';
import { showPayloadParts, writeCuesAhead } from '../files/show-payload';
import type { CueList } from '../show';

const AFTER_CHANGE_MS = 2000;

/**
 * Writes the unsaved work of the open show into its snapshot, soon after each change, and when another
 * list comes in sight: after a crash, GO plays there.
 */
export interface SnapshotWriter {
  /** Whose snapshot holds that work, by the show's path; null while there is none. */
  readonly own: string | null;
  start(): void;
  /** Begins no snapshot until the returned function is called. */
  pause(): () => void;
  /** The open show came out of its snapshot just now. */
  takeOver(): void;
  /**
   * The work until now needs no snapshot any more. A snapshot that is on its way isn't completed.
   */
  letGo(): void;
}

export function createSnapshotWriter(
  services: Needs<'bridge' | 'clock' | 'log' | 'settings' | 'show' | 'mixer'>,
): SnapshotWriter {
  let own: string | null = null;
  /** What the snapshot holds: the show up to this change, with this list in sight. */
  let held: { changes: number; visible: CueList } | null = null;
  /** When the first change came that the snapshot lacks. */
  let lacksSince: number | null = null;
  let restsUntil = 0;
  /** The latest snapshot couldn't be written, and the operator knows. */
  let hasFailed = false;
  let pauses = 0;
  /** Stands for the snapshot that is on its way; another one, or none, when that was let go. */
  let onItsWay: object | null = null;
  let stopWaiting = () => {};

  function schedule(): void {
    const { clock, show } = services;
    const { saved, changes, replacing } = show.file;
    const isHeld = held?.changes === changes && held.visible === show.visible;
    stopWaiting();
    if (saved || isHeld) {
      lacksSince = null;
      return;
    }
    lacksSince ??= clock.now();
    if (onItsWay || pauses > 0 || replacing) return;
    const begin = Math.max(lacksSince + AFTER_CHANGE_MS, restsUntil);
    stopWaiting = clock.after(begin - clock.now(), write);
  }

  async function write(): Promise<void> {
    const { bridge, clock, log, show, settings } = services;
    const snapshot = {};
    onItsWay = snapshot;
    const isLetGo = () => onItsWay !== snapshot;
    let length = 0;
    try {
      await inSteps(clock, writeCuesAhead(show.lists));
      if (isLetGo()) return;
      const parts = showPayloadParts(services);
      length = lengthOf(parts);
      const projectPath = show.file.path ?? '';
      own = projectPath;
      held = { changes: show.file.changes, visible: show.visible };
      lacksSince = null;
      // The operator may want no snapshots, or save the work meanwhile.
      await sendInPieces(
        parts,
        (piece) => bridge.writeRecoverySnapshot({ ...piece, projectPath }),
        isLetGo,
      );
      hasFailed = false;
    } catch (error) {
      console.warn('Recovery snapshot failed', error);
      if (!isLetGo()) {
        held = null;
        const risk = 'Recovery error: a crash would take unsaved work along.';
        if (!hasFailed) log(`${risk} ${errorText(error)}`);
        hasFailed = true;
      }
    }
    if (isLetGo()) return;
    onItsWay = null;
    const longest = settings.document.recovery.intervalMinutes * 60_000;
    restsUntil = clock.now() + restAfter(length, longest);
    schedule();
  }

  return {
    get own() {
      return own;
    },
    start() {
      services.show.onChange((changes) => {
        if (changes.some(({ what }) => what === 'file' || what === 'lists')) schedule();
      });
      schedule();
    },
    pause() {
      pauses += 1;
      stopWaiting();
      return () => {
        pauses -= 1;
        schedule();
      };
    },
    takeOver() {
      const { file, visible } = services.show;
      own = file.path ?? '';
      held = { changes: file.changes, visible };
      onItsWay = null;
      schedule();
    },
    letGo() {
      [own, held, onItsWay] = [null, null, null];
      schedule();
    },
  };
}

/** How long no snapshot is written after one of this length: big ones keep the disk busy. */
function restAfter(length: number, longestMs: number): number {
  return Math.min(2000 + length / 1000, longestMs);
}
