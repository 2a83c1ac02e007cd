import { createSignal } from '../morvane-core/signal';
import {
  bindText,
  isWriting,
  showText,
  storeWrittenText,
  type WrittenText,
} from '../page/text-field';
import type { CueText, EditInProgress, Needs } from './services';
import type { Cue } from './show-model';

export function createEditInProgress(services: Needs<'show'>): EditInProgress {
  const letGo = createSignal();
  /** What the texts, presses and drags under way are for. The first of them counts. */
  const held = new Set<{ readonly cues: readonly Cue[] }>();

  function shownCues(): readonly Cue[] {
    const { show } = services;
    for (const { cues } of held) {
      const present = cues.filter((cue) => show.homeOf(cue));
      if (present.length > 0) return present;
    }
    return primaryFirst(show.visible.selection);
  }

  function hold(): () => void {
    const own = { cues: shownCues() };
    held.add(own);
    return () => {
      if (held.delete(own)) letGo.emit();
    };
  }

  function write(field: HTMLElement, text: CueText): () => void {
    const { show } = services;
    let cues: readonly Cue[] = [];
    let end = () => {};
    /** What stood there before, and what stands there now. One undo takes all of it back. */
    let gesture = { before: '', now: '' };
    const draw = () => {
      if (!isWriting(field)) showText(field, text.show(shownCues()));
    };
    const written: WrittenText = {
      begin() {
        end = hold();
        cues = shownCues();
        // Right after a GO the page draws late, and the field may still show the cue before.
        draw();
        const before = text.show(cues);
        gesture = { before, now: before };
      },
      type(typed) {
        gesture.now = typed;
        show.gesture(gesture, () => text.type?.(typed, cues));
      },
      store(typed) {
        gesture.now = typed;
        show.gesture(gesture, () => text.store(typed, cues));
      },
      end({ isGivenUp }) {
        if (isGivenUp || gesture.now === gesture.before) show.giveUp(gesture);
        draw();
        end();
        text.left?.();
      },
    };
    bindText(field, written);
    return draw;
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
      const ends = [services.show.onChange(compare), letGo.on(compare)];
      return () => {
        for (const end of ends) end();
      };
    },
    hold,
    write,
    store: storeWrittenText,
  };
}

function primaryFirst({ current, cues }: { current: Cue | null; cues: readonly Cue[] }) {
  return current ? [current, ...cues.filter((cue) => cue !== current)] : cues;
}
