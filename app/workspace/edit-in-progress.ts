import { createSignal } from '../morvane-core/signal';
import type { EditInProgress, Needs } from './services';
import type { Cue } from './show-model';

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
