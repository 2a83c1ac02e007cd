import type { Clock } from '../../../morvane-core/clock';
import { getStoredCuesText } from '../cue/stored-cue';
import type { ShowModel } from '../show';

/**
 * The page's own copy of the visible list, for a workspace that starts without a show. Writing it
 * takes time that an edit doesn't have, so it follows within a second.
 */

const KEY = 'morvane-cues';
const OLDER_KEY = 'pirlane-cues';
const DELAY_MS = 1000;

/** Keeps the copy up to date. Returns the end of it. */
export function keepStoredCopy(show: ShowModel, clock: Clock, page: Document): () => void {
  let cancel: (() => void) | null = null;
  let hasFailed = false;

  function write(): void {
    cancel?.();
    cancel = null;
    try {
      localStorage.setItem(KEY, getStoredCuesText(show.active.cues));
      hasFailed = false;
    } catch (error) {
      if (!hasFailed) console.warn('Unable to save cues', error);
      hasFailed = true;
    }
  }

  function writeWhenHidden(): void {
    if (cancel && page.visibilityState === 'hidden') write();
  }

  const unsubscribe = show.onChange((changes) => {
    const isVisible = changes.some(
      (change) => change.what === 'lists' || ('list' in change && change.list === show.active),
    );
    if (isVisible) cancel ??= clock.after(DELAY_MS, write);
  });
  page.addEventListener('visibilitychange', writeWhenHidden);

  return () => {
    unsubscribe();
    page.removeEventListener('visibilitychange', writeWhenHidden);
    cancel?.();
  };
}

/** The cues of the last run as they were stored, or null. */
export function getSavedCues(): unknown {
  try {
    const text = localStorage.getItem(KEY) || localStorage.getItem(OLDER_KEY);
    const cues: unknown = text ? JSON.parse(text) : null;
    return isLegacyDemoCueSet(cues) ? null : cues;
  } catch {
    return null;
  }
}

/** Whether these are the three example cues with which older versions began. */
function isLegacyDemoCueSet(cues: unknown): boolean {
  const names = ['Intro Music', 'Welcome Announcement', 'Hold Cue'];
  return (
    Array.isArray(cues) &&
    cues.length === names.length &&
    names.every((name, row) => String(cues[row]?.name).trim() === name)
  );
}
