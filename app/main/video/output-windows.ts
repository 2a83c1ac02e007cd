import type { Events, PageLoad } from '../../bridge/operations';
import type { NamedDisplay, VideoOutputEvents } from '../../bridge/requests/video';
import { findNamedDisplay } from '../../morvane-core/video/named-display';
import type { OutputWindow } from '../../platform/platform';
import { openOutputPage, type PageWindow, type PageWindowNeeds } from '../windows/page-window';

/** The windows of one kind of output. */
export interface OutputWindows {
  all(): readonly Output[];
  /**
   * Opens an output on this display. It is returned at once, and takes messages while its window
   * still opens.
   */
  open(name: string, display: NamedDisplay): Output;
  /** Closes these outputs, or all. Resolves when their windows have gone. */
  close(outputs?: readonly Output[]): Promise<void>;
}

export interface Output {
  readonly name: string;
  /** The one that it was opened for. */
  readonly display: Readonly<NamedDisplay>;
  /**
   * The pictures that it has been given and that nobody has stopped, by their output ids, and whether
   * there is something to see of each: a Video cue may play a song.
   */
  readonly pictures: Map<string, boolean>;
  /** Resolves when there is a window; rejects when there can't be one. */
  readonly opened: Promise<unknown>;
  /** Its display is unplugged. What is shown meanwhile is seen once that is back. */
  readonly isWaiting: boolean;
  /** Whether this is the output's page. */
  shows(page: PageLoad): boolean;
  /** Messages arrive in order, also those that are sent before the page has loaded. */
  send<E extends keyof VideoOutputEvents>(event: E, payload: Events[E]): void;
  /** Lets the audience see the output, once its page has loaded. Resolves when it has been seen once. */
  show(): Promise<void>;
}

interface Kind {
  title(name: string): string;
  /** The operator's window stays above it. */
  staysBehind: boolean;
  isIdle(output: Output): boolean;
  onWaiting?(output: Output): void;
  /** The output's window has gone, or its page has crashed, though nobody here closed it. */
  onLost?(output: Output): void;
}

export function createOutputWindows(
  needs: Omit<PageWindowNeeds, 'onPageGone'>,
  { title, staysBehind, isIdle, onWaiting, onLost }: Kind,
): OutputWindows {
  /** Those that nobody has closed, also while they still open. */
  const windows = new Map<Output, Promise<PageWindow<OutputWindow>>>();
  const waiting = new WeakSet<Output>();

  async function open(output: Output): Promise<PageWindow<OutputWindow>> {
    const { name, display } = output;
    if (!findNamedDisplay(display, await needs.desktop.displays())) {
      throw new Error(`Video output route not found: ${display.display}`);
    }
    const page = await openOutputPage(
      { ...needs, onPageGone: () => {} },
      {
        title: title(name),
        background: '#000000',
        route: name,
        findDisplay: (connected) => findNamedDisplay(display, connected),
        staysBehind,
        isIdle: () => isIdle(output),
        onWaiting(isWaiting) {
          waiting[isWaiting ? 'add' : 'delete'](output);
          onWaiting?.(output);
        },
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

    open(name, display) {
      let page: PageWindow<OutputWindow> | undefined;
      let seen: Promise<void> | undefined;
      const output: Output = {
        name,
        display,
        pictures: new Map(),
        get isWaiting() {
          return waiting.has(output);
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
        show() {
          const shown = loaded.then(({ window }) =>
            windows.has(output) ? window.show() : undefined,
          );
          // Each call shows the window; only the first time is waited for, and its failure told.
          shown.catch(() => {});
          seen ??= shown;
          return seen;
        },
      };
      const opening = open(output);
      // Until its page has loaded, the page's script hears nothing. It never does when it goes before.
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
