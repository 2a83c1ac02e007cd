import type { Events, PageLoad } from '../../bridge/operations';
import type { NamedDisplay, VideoOutputEvents } from '../../bridge/requests/video';
import { findNamedDisplay, isNamedAlike } from '../../morvane-core/video/named-display';
import type { Display, OutputWindow } from '../../platform/platform';
import { openOutputPage, type PageWindow, type PageWindowNeeds } from '../windows/page-window';
import { noPictures, type PicturesOnOutput } from './pictures-on-output';

/** The windows of one kind of output. */
export interface OutputWindows {
  all(): readonly Output[];
  /**
   * The output that is on this display or waits for it, however the display was named when the
   * output was opened.
   */
  findOn(named: NamedDisplay, connected: readonly Display[]): Output | undefined;
  /**
   * Opens an output on this display, or for the time when that is connected. The output is returned
   * at once, and takes messages while its window still opens.
   */
  open(name: string, named: NamedDisplay, connected: readonly Display[]): Output;
  /** Closes these outputs, or all. Resolves when their windows have gone. */
  close(outputs?: readonly Output[]): Promise<void>;
}

export interface Output {
  readonly name: string;
  /** How the display was named when the output was opened. */
  readonly named: NamedDisplay;
  /** The display; null while it isn't connected. What is shown meanwhile is seen once it is. */
  readonly display: Display | null;
  pictures: PicturesOnOutput;
  /** Resolves when there is a window; rejects when there can't be one. */
  readonly opened: Promise<unknown>;
  /** Whether this is the output's page. */
  shows(page: PageLoad): boolean;
  /** Messages arrive in order, also those that are sent before the page has loaded. */
  send<E extends keyof VideoOutputEvents>(event: E, payload: Events[E]): void;
  /**
   * Lets the audience see the output, once its page has loaded, with the first picture of a start in
   * front of whatever covers it. Resolves when it has been seen once.
   */
  show(isFirst: boolean): Promise<void>;
}

interface Kind {
  title(name: string): string;
  /** The operator's window stays above the outputs. */
  staysBehind: boolean;
  /** Whether the output has nothing to show. */
  isIdle(output: Output): boolean;
  /** The output's window has gone, or its page has crashed, though nobody here closed it. */
  onLost?(output: Output): void;
}

export function createOutputWindows(
  needs: Omit<PageWindowNeeds, 'onPageGone'>,
  { title, staysBehind, isIdle, onLost }: Kind,
): OutputWindows {
  /** The outputs that nobody has closed, also while they still open. */
  const windows = new Map<Output, Promise<PageWindow<OutputWindow>>>();

  async function open(
    output: Output,
    onPlace: (display: Display | null) => void,
  ): Promise<PageWindow<OutputWindow>> {
    const { name, named } = output;
    const page = await openOutputPage(
      { ...needs, onPageGone: () => {} },
      {
        title: title(name),
        background: '#000000',
        route: name,
        findDisplay: (connected) => findNamedDisplay(named, connected),
        staysBehind,
        isIdle: () => isIdle(output),
        onPlace,
      },
    );
    page.window.onPageGone((how) => {
      if (windows.delete(output)) onLost?.(output);
      // There is nobody at a projector who could answer a question.
      if (how === 'crashed') page.window.close();
    });
    return page;
  }

  async function closeOne(output: Output): Promise<void> {
    const opening = windows.get(output);
    windows.delete(output);
    await opening?.then(
      ({ window }) => window.close(),
      () => {},
    );
  }

  return {
    all: () => [...windows.keys()],

    findOn(named, connected) {
      const all = [...windows.keys()];
      const display = findNamedDisplay(named, connected);
      const isConnected = (output: Output) => connected.some(({ id }) => id === output.display?.id);
      return (
        all.find((output) => display && output.display?.id === display.id) ??
        all.find((output) => !isConnected(output) && isNamedAlike(output.named, named))
      );
    },

    open(name, named, connected) {
      let display = findNamedDisplay(named, connected) ?? null;
      let page: PageWindow<OutputWindow> | undefined;
      let seen: Promise<void> | undefined;
      const output: Output = {
        name,
        named,
        pictures: noPictures,
        get display() {
          return display;
        },
        get opened() {
          return opening;
        },
        shows: (load) => page?.shows(load) ?? false,
        send(event, payload) {
          loaded.then(
            ({ push }) => push(event, payload),
            () => {},
          );
        },
        show(isFirst) {
          const shown = loaded.then(({ window }) =>
            windows.has(output) ? window.show(isFirst) : undefined,
          );
          // Each call shows the window; only the first time is waited for, and its failure told.
          shown.catch(() => {});
          seen ??= shown;
          return seen;
        },
      };
      const opening = open(output, (next) => {
        display = next;
      });
      // Until the page has loaded, its script hears nothing. A window that closes before never
      // loads it.
      const loaded = opening.then(async (ready) => {
        await Promise.race([ready.window.loaded, ready.window.closed]);
        return ready;
      });
      windows.set(output, opening);
      opening.then(
        (ready) => {
          page = ready;
        },
        () => windows.delete(output),
      );
      return output;
    },

    async close(outputs = [...windows.keys()]) {
      await Promise.all(outputs.map(closeOne));
    },
  };
}
