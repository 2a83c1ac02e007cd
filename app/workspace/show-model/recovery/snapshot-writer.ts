import type { Needs } from '../../services';
import { showPayloadParts, writeCuesAhead } from '../files/show-payload';

const AFTER_CHANGE_MS = 2000;
/** What a page can do at one go without keeping GO waiting. */
const LONGEST_STEP_MS = 4;
const PIECE_LENGTH = 128 * 1024;

/** Writes the unsaved work of the open show into its snapshot, soon after each change. */
export interface SnapshotWriter {
  /** Whose snapshot holds that work, by the show's path; null while there is none. */
  readonly own: string | null;
  start(): void;
  /** Begins no snapshot until the returned function is called. */
  pause(): () => void;
  /** The open show came out of its snapshot just now. */
  takeOver(): void;
  /** The work until now needs no snapshot any more. One that is on its way isn't completed. */
  letGo(): void;
}

export function createSnapshotWriter(
  services: Needs<'bridge' | 'clock' | 'settings' | 'show' | 'mixer'>,
): SnapshotWriter {
  let own: string | null = null;
  /** The count of the last change that the snapshot holds. */
  let held = -1;
  /** When the first change came that it lacks. */
  let lacksSince: number | null = null;
  let restsUntil = 0;
  let pauses = 0;
  /** Stands for the snapshot that is on its way; another one, or none, when that was let go. */
  let onItsWay: object | null = null;
  let stopWaiting = () => {};

  function schedule(): void {
    const { clock, show } = services;
    const { saved, changes, replacing } = show.file;
    stopWaiting();
    if (saved || changes === held) {
      lacksSince = null;
      return;
    }
    lacksSince ??= clock.now();
    if (onItsWay || pauses > 0 || replacing) return;
    const begin = Math.max(lacksSince + AFTER_CHANGE_MS, restsUntil);
    stopWaiting = clock.after(begin - clock.now(), write);
  }

  async function write(): Promise<void> {
    const { clock, show, settings } = services;
    const snapshot = {};
    onItsWay = snapshot;
    const isLetGo = () => onItsWay !== snapshot;
    let length = 0;
    try {
      await inSteps(writeCuesAhead(show.lists));
      if (isLetGo()) return;
      const parts = showPayloadParts(services);
      length = parts.reduce((sum, part) => sum + part.length, 0);
      own = show.file.path ?? '';
      held = show.file.changes;
      lacksSince = null;
      await send({ projectPath: own, length }, parts, isLetGo);
    } catch (error) {
      console.warn('Recovery snapshot failed', error);
      if (!isLetGo()) held = -1;
    }
    if (isLetGo()) return;
    onItsWay = null;
    const longest = settings.document.recovery.intervalMinutes * 60_000;
    restsUntil = clock.now() + restAfter(length, longest);
    schedule();
  }

  /** Does this work with pauses, in which the page does what the operator asks for. */
  async function inSteps(work: Iterable<unknown>): Promise<void> {
    const { clock } = services;
    let begin = clock.now();
    for (const _ of work) {
      if (clock.now() - begin < LONGEST_STEP_MS) continue;
      await new Promise<void>((goOn) => clock.after(0, goOn));
      begin = clock.now();
    }
  }

  async function send(
    about: { projectPath: string; length: number },
    parts: readonly string[],
    isLetGo: () => boolean,
  ): Promise<void> {
    let at = 0;
    for (const data of inPieces(parts)) {
      const reply = await services.bridge.writeRecoverySnapshot({ ...about, data, at });
      if (!reply.ok) throw new Error(reply.error);
      // The operator wants no snapshots, or has saved the work meanwhile.
      if (reply.skipped || isLetGo()) return;
      at += data.length;
    }
  }

  return {
    get own() {
      return own;
    },
    start() {
      services.show.onChange((changes) => {
        if (changes.some(({ what }) => what === 'file')) schedule();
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
      const { path, changes } = services.show.file;
      [own, held, onItsWay] = [path ?? '', changes, null];
      schedule();
    },
    letGo() {
      [own, held, onItsWay] = [null, -1, null];
      schedule();
    },
  };
}

/** The whole text of these parts, in pieces that are sent and read in a moment. */
function* inPieces(parts: readonly string[]): Generator<string> {
  let piece = '';
  for (const part of parts) {
    piece += part;
    while (piece.length >= PIECE_LENGTH) {
      yield piece.slice(0, PIECE_LENGTH);
      piece = piece.slice(PIECE_LENGTH);
    }
  }
  if (piece) yield piece;
}

/** How long no snapshot is written after one of this length: big ones keep the disk busy. */
function restAfter(length: number, longestMs: number): number {
  return Math.min(2000 + length / 1000, longestMs);
}
