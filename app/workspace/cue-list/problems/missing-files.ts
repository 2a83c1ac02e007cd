import type { Needs } from '../../services';
import { type Cue, getCueFilePath, getDurationSeconds, isMediaCue } from '../../show-model';

/** How often the show is looked through for new files, and those that are missing are looked for. */
const PAUSE_MS = 1000;
/** Files that are there seldom go. */
const LONG_PAUSE_MS = 10_000;
/** The main process has other things to do meanwhile. */
const AT_ONCE = 100;

/**
 * Keeps an eye on the files of all cues, since a stick may be plugged in or pulled out at any time.
 * Answers whether a cue's file was missing at the last look; `onNews` is called when that changes.
 */
export function watchCueFiles(
  { bridge, clock, show, media, video }: Needs<'bridge' | 'clock' | 'show' | 'media' | 'video'>,
  onNews: () => void,
): (cue: Cue) => boolean {
  /** Whether each file was missing, the oldest look first. */
  const looks = new Map<string, boolean>();
  let hasNews = false;
  /** When files that are there are looked at again. */
  let nextRound = 0;

  async function look(): Promise<void> {
    const cues = show.lists.flatMap((list) => list.cues.filter(isMediaCue));
    const files = new Set(cues.map(getCueFilePath).filter((file) => file !== ''));
    for (const file of looks.keys()) if (!files.has(file)) looks.delete(file);
    const fresh = [...files].filter((file) => !looks.has(file));
    const isRound = clock.now() >= nextRound;
    const known = [...looks].flatMap(([file, isMissing]) => (isRound || isMissing ? file : []));
    const asked = (fresh.length > 0 ? fresh : known).slice(0, AT_ONCE);

    const reply = asked.length > 0 ? await bridge.findMissingFiles(asked) : null;
    if (reply?.ok) {
      const missing = new Set(reply.missing);
      for (const file of asked) {
        hasNews ||= (looks.get(file) ?? false) !== missing.has(file);
        looks.delete(file);
        looks.set(file, missing.has(file));
      }
    }
    if (isRound || fresh.length > 0) readUnread(cues);
    // Where one has gone or come, others have, too.
    if (hasNews) nextRound = 0;
    else if (isRound) nextRound = clock.now() + LONG_PAUSE_MS;
    const isBehind = reply?.ok === true && fresh.length > asked.length;
    if (hasNews && !isBehind) {
      hasNews = false;
      onNews();
    }
    clock.after(isBehind ? 0 : PAUSE_MS, look);
  }

  /** A clip may have been imported while it was still being copied. */
  function readUnread(cues: readonly Cue[]): void {
    const isThere = (cue: Cue) => looks.get(getCueFilePath(cue)) === false;
    const isUnread = (cue: Cue) => getDurationSeconds(cue) === 0 || media.isUnreadable(cue);
    const unread = cues.filter((cue) => isThere(cue) && isUnread(cue));
    media.updateCueDurationFromSource(unread.slice(0, AT_ONCE));
    // The operator may have converted a film or song in its place.
    const isUnplayable = (cue: Cue) => video.getUnshownFormat(cue) !== '' || media.isMute(cue);
    const unplayable = cues.filter((cue) => isThere(cue) && isUnplayable(cue));
    for (const cue of unplayable.slice(0, AT_ONCE)) media.updateWhenWrittenOver(cue);
  }

  clock.after(0, look);
  return (cue) => looks.get(getCueFilePath(cue)) ?? false;
}
