import {
  type Events,
  type Requests,
  requests,
  type Subscriptions,
  subscriptions,
} from './operations';
import type { MidiMessage } from './requests/midi';

/** What pages call: one operation for each row of the tables, and some of the page's own. */
export type PageBridge = {
  [Name in keyof Requests]: (
    ...given: Parameters<Requests[Name]['complete']>
  ) => Promise<ReturnType<Requests[Name]['failed']>>;
} & {
  /** Returns the end of the subscription. */
  [Name in keyof Subscriptions]: (
    listener: (payload: Events[Subscriptions[Name]['event']]) => void,
  ) => () => void;
} & {
  /** The workspace's name for `loadSettings`. */
  getRuntimeSettings(): ReturnType<PageBridge['loadSettings']>;
  /** Where a dropped file lies; empty when nobody can tell. */
  getDroppedFilePath(file?: File | null): string;
  /**
   * Lets keys do nothing until the page is clicked or the function that is returned is called: they
   * are meant for a dialog that is about to open.
   */
  holdKeys(): () => void;
  removeMidiMessageListener(listener: (message: MidiMessage) => void): void;
};

type Listener = (payload: unknown) => void;

/** The road to the main process. */
export interface Wire {
  request(channel: string, args: readonly unknown[]): Promise<unknown>;
  /** Returns the removal of the listener. */
  on(channel: string, listener: Listener): () => void;
}

/** What the desktop offers the page. */
export interface PageDesktop {
  pathOf(file: File): string;
  holdKeys(): () => void;
}

export function createPageBridge(wire: Wire, desktop: PageDesktop): PageBridge {
  const subscribed = new Map<string, Set<() => void>>();
  const midiListeners = new Map<Listener, () => void>();

  function subscribe(
    { event, listeners, alwaysARecord }: Subscriptions[keyof Subscriptions],
    listener: Listener,
  ): () => void {
    if (typeof listener !== 'function') return () => {};
    const removals = subscribed.get(event) ?? new Set();
    subscribed.set(event, removals);
    if (listeners === 'newest') for (const remove of removals) remove();

    const stop = wire.on(event, (payload) => listener(alwaysARecord ? (payload ?? {}) : payload));
    const remove = () => {
      removals.delete(remove);
      stop();
    };
    removals.add(remove);
    return remove;
  }

  /** A callback hears each message once, however often it subscribes. */
  function onMidiMessage(listener: Listener): () => void {
    const known = midiListeners.get(listener);
    if (known) return known;
    const stop = subscribe(subscriptions.onMidiMessage, listener);
    const remove = () => {
      midiListeners.delete(listener);
      stop();
    };
    if (typeof listener === 'function') midiListeners.set(listener, remove);
    return remove;
  }

  const operations = Object.fromEntries(
    Object.entries(requests).map(([name, request]) => [
      name,
      async (...given: unknown[]) => {
        const { channel, complete } = request;
        const holdsKeys = 'fileDialog' in request && request.fileDialog === 'holds keys';
        const letKeysGo = holdsKeys ? desktop.holdKeys() : () => {};
        try {
          const args = (complete as (...given: unknown[]) => unknown[])(...given);
          return await wire.request(channel, args);
        } finally {
          letKeysGo();
        }
      },
    ]),
  );
  const subscribers = Object.fromEntries(
    Object.entries(subscriptions).map(([name, row]) => [
      name,
      (listener: Listener) => subscribe(row, listener),
    ]),
  );

  return {
    ...operations,
    ...subscribers,
    getRuntimeSettings: operations.loadSettings,
    onMidiMessage,
    /** One subscriber that fails doesn't stop the progress of the others. */
    onNativeWaveformProgress: (listener: Listener) =>
      subscribe(subscriptions.onNativeWaveformProgress, (progress) => {
        try {
          listener(progress);
        } catch {}
      }),
    removeMidiMessageListener: (listener: Listener) => midiListeners.get(listener)?.(),
    holdKeys: desktop.holdKeys,
    getDroppedFilePath(file?: File | null) {
      try {
        return (file && desktop.pathOf(file)) || '';
      } catch {
        return '';
      }
    },
  } as PageBridge;
}
