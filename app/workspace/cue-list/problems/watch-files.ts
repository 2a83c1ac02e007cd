import type { SeenFile } from '../../../bridge/requests/media';
import type { Needs } from '../../services';
import { type Cue, getCueFilePath, getDurationSeconds, isMediaCue } from '../../show-model';

/** How often the show is looked through for new files, and those that are missing are looked for. */
const PAUSE_MS = 1000;
/** Files that are there seldom go. */
const LONG_PAUSE_MS = 10_000;
/** So many files are asked for at a time: the main process has other things to do as well. */
const AT_ONCE = 100;

/**
 * Keeps an eye on the files of all cues, since a stick may be plugged in or pulled out at any time,
 * and a file may be written over. Answers whether a cue's file was missing at the last look;
 * `onNews` is called when that changes.
 */
export function watchCueFiles(
  { bridge, clock, show, media }: Needs<'bridge' | 'clock' | 'show' | 'media'>,
  onNews: () => void,
): (cue: Cue) => boolean {
  /** How each file was, the oldest look first. */
  const looks = new Map<string, SeenFile>();
  let hasNews = false;
  /** When files that are there are looked at again. */
  let nextRound = 0;

  const isMissing = (file: string) => looks.get(file) === 'missing';

  async function look(): Promise<void> {
    const cues = show.lists.flatMap((list) => list.cues.filter(isMediaCue));
    const files = new Set(cues.map(getCueFilePath).filter((file) => file !== ''));
    for (const file of looks.keys()) if (!files.has(file)) looks.delete(file);
    const fresh = [...files].filter((file) => !looks.has(file));
    const isRound = clock.now() >= nextRound;
    const known = [...looks.keys()].filter((file) => isRound || isMissing(file));
    const asked = (fresh.length > 0 ? fresh : nextGoFirst(known)).slice(0, AT_ONCE);

    const reply = asked.length > 0 ? await bridge.lookAtFiles(asked) : null;
    if (reply?.ok) {
      for (const [at, file] of asked.entries()) {
        const wasMissing = isMissing(file);
        looks.delete(file);
        looks.set(file, reply.seen[at] ?? 'unknown');
        hasNews ||= isMissing(file) !== wasMissing;
      }
      const isAsked = new Set(asked);
      for (const cue of cues) {
        const file = getCueFilePath(cue);
        if (isAsked.has(file)) media.updateWhenWrittenOver(cue, looks.get(file));
      }
    }
    if (isRound || fresh.length > 0) readUnread(cues);
    // Where one file has gone or come, others have, too.
    if (hasNews) nextRound = 0;
    else if (isRound) nextRound = clock.now() + LONG_PAUSE_MS;
    const isBehind = reply?.ok === true && fresh.length > asked.length;
    if (hasNews && !isBehind) {
      hasNews = false;
      onNews();
    }
    clock.after(isBehind ? 0 : PAUSE_MS, look);
  }

  /** With thousands of files, it takes minutes until each was looked at. */
  function nextGoFirst(files: readonly string[]): readonly string[] {
    const { current } = show.visible.selection;
    const next = current && getCueFilePath(current);
    return next && files.includes(next) ? [...new Set([next, ...files])] : files;
  }

  /** A clip may have been imported while it was still being copied. */
  function readUnread(cues: readonly Cue[]): void {
    const isThere = (cue: Cue) => typeof looks.get(getCueFilePath(cue)) === 'object';
    const isUnread = (cue: Cue) => getDurationSeconds(cue) === 0 || media.isUnreadable(cue);
    const unread = cues.filter((cue) => isThere(cue) && isUnread(cue));
    media.updateCueDurationFromSource(unread.slice(0, AT_ONCE));
  }

  clock.after(0, look);
  return (cue) => isMissing(getCueFilePath(cue));
}
