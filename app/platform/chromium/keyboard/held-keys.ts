import type { Session } from '../browser/debugging-pipe';
import { told } from './told';

/** Where a page keeps the function that is told whether its keys are held back. */
export const PAGE_KEYS = 'desktop.keys';

/** What a native dialog, another program, or a text in another window does to the keys of a page. */
type Hold = boolean | 'until-text-ends';

/**
 * Lets keys do nothing in the page while they are meant for a native dialog or another program, until
 * the page is clicked, or something dropped there. It has to hear of keys before everybody else.
 * Returns how the page itself holds them from the moment in which it asks for a dialog: that takes a
 * while to open, and what is typed meanwhile is meant for it. The end of that changes nothing once
 * the application has held them for the dialog.
 * A page that comes forward while a text is written in another window holds them until Enter or Escape
 * has ended that.
 * Runs inside pages, so it uses nothing from outside.
 */
export function holdKeys(pageKeys: string, areHeldNow: boolean): () => () => void {
  const application = {};
  const text = {};
  let heldBy: object | null = areHeldNow ? application : null;
  Object.defineProperty(window, Symbol.for(pageKeys), {
    value(hold: Hold) {
      if (hold) heldBy = hold === 'until-text-ends' ? text : application;
      // What the page holds for its next dialog stays.
      else if (heldBy === application || heldBy === text) heldBy = null;
    },
  });
  const refuse = (event: KeyboardEvent) => {
    if (!heldBy) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const isEnd = ['Enter', 'Escape'].includes(event.key) && !event.isComposing;
    if (heldBy === text && isEnd) heldBy = null;
  };
  const giveBack = () => {
    heldBy = null;
  };
  window.addEventListener('keydown', refuse, { capture: true });
  // Files may come from the dialog itself, dragged into the page.
  for (const use of ['pointerdown', 'drop'])
    window.addEventListener(use, giveBack, { capture: true });

  return () => {
    const request = {};
    if (heldBy !== application) heldBy = request;
    return () => {
      if (heldBy === request) heldBy = null;
    };
  };
}

/** Whether the keys of windows are held back, since they are meant for a native dialog or another program. */
export interface HeldKeys {
  /** In all windows, until they are clicked. Returns the end of it. */
  hold(): () => void;
  /** In this page alone, which comes forward while the operator may be writing in another window. */
  holdForText(page: Session, isWritten: boolean): Promise<void>;
  /** From now on the page of this window is told. */
  add(page: Session): void;
  areHeldFrom(page: Session): boolean;
  /**
   * The window was clicked. Its page knows that already, and mustn't be told: the click may have
   * opened the next dialog.
   */
  noteClick(page: Session): void;
  /** The operator has turned from that to this window by a click elsewhere. */
  giveTo(page: Session): void;
}

export function createHeldKeys(): HeldKeys {
  const held = new Map<Session, boolean>();
  let holds = 0;

  async function order(page: Session, hold: Hold): Promise<void> {
    const key = `Symbol.for(${JSON.stringify(PAGE_KEYS)})`;
    const expression = `window[${key}]?.(${JSON.stringify(hold)})`;
    await told(page.send('Runtime.evaluate', { expression }));
  }

  function tell(page: Session, areHeld: boolean): void {
    held.set(page, areHeld);
    order(page, areHeld);
  }

  return {
    hold() {
      holds += 1;
      for (const page of held.keys()) tell(page, true);
      return () => {
        holds -= 1;
        if (holds > 0) return;
        for (const page of held.keys()) tell(page, false);
      };
    },
    async holdForText(page, isWritten) {
      if (!held.get(page)) await order(page, isWritten && 'until-text-ends');
    },
    add(page) {
      held.set(page, holds > 0);
      page.ended.then(() => held.delete(page));
    },
    areHeldFrom: (page) => held.get(page) === true,
    noteClick: (page) => void held.set(page, false),
    giveTo(page) {
      if (held.get(page)) tell(page, false);
    },
  };
}
