import { createSignal } from '../morvane-core/signal';
import type { Needs } from './services';
import type { Cue } from './show-model';

/**
 * The cues that the bottom panel shows and changes. GO moves the selection on while somebody is
 * typing: what was begun stays with the cues that it was begun in.
 */
export interface EditInProgress {
  /** What the bottom panel shows: the cues of the edit in progress, else the selected ones. The primary one first. */
  readonly cues: readonly Cue[];
  /** Calls the listener when `cues` has changed. Returns the function that unsubscribes. */
  onChange(listener: () => void): () => void;
  /** Begins an edit of these cues; the function it returns ends it. */
  begin(store: () => void): () => void;
  /** Stores what was entered so far. */
  store(): void;
}

interface Edit {
  readonly cues: readonly Cue[];
  store(): void;
}

export function createEditInProgress(services: Needs<'show'>): EditInProgress {
  const begunOrEnded = createSignal();
  let edit: Edit | null = null;

  function shownCues(): readonly Cue[] {
    const { show } = services;
    const edited = edit?.cues.filter((cue) => show.homeOf(cue)) ?? [];
    return edited.length > 0 ? edited : primaryFirst(show.active.selection);
  }

  return {
    get cues() {
      return shownCues();
    },
    onChange(listener) {
      let known = shownCues();
      const compare = () => {
        const cues = shownCues();
        if (cues.length === known.length && cues.every((cue, at) => cue === known[at])) return;
        known = cues;
        listener();
      };
      const ends = [services.show.onChange(compare), begunOrEnded.on(compare)];
      return () => {
        for (const end of ends) end();
      };
    },
    begin(store) {
      edit?.store();
      const begun: Edit = { cues: shownCues(), store };
      edit = begun;
      return () => {
        if (edit !== begun) return;
        edit = null;
        begunOrEnded.emit();
      };
    },
    store: () => edit?.store(),
  };
}

function primaryFirst({ current, cues }: { current: Cue | null; cues: readonly Cue[] }) {
  return current ? [current, ...cues.filter((cue) => cue !== current)] : cues;
}
