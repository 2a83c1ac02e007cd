import {
  type Channel,
  type Events,
  type Requests,
  requests,
  type Subscriptions,
  subscriptions,
} from './operations';
import type { MidiMessage } from './requests/midi';

/** What pages call: one operation for each row of the tables, and three that ask nobody. */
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
  /** Where a dropped or chosen file lies; empty when nobody can tell. */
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

/**
 * Each of these has the main process show a dialog. Before that is there, folders are looked up, and
 * a blank that is typed meanwhile would be GO. An export sends its show first, so whoever asks for one
 * holds the keys.
 */
const ASKS_BY_DIALOG: ReadonlySet<Channel> = new Set([
  'show-save-dialog',
  'show-open-dialog',
  'show-open-target',
  'import-morvane-package',
  'settings-select-project-folder',
  'advanced-export-diagnostics',
  'settings-open-update-installer',
  'start-window-action',
]);

/** Listeners of these get an empty record when the event brings nothing. */
const ALWAYS_A_RECORD: ReadonlySet<string> = new Set([
  'midi:message',
  'morvane-media:native-waveform-progress',
  'morvane-audio:native-device-catalog-changed',
  'app-close-request',
]);

export function createPageBridge(wire: Wire, desktop: PageDesktop): PageBridge {
  const subscribed = new Map<string, Set<() => void>>();
  const midiListeners = new Map<Listener, () => void>();

  function subscribe(event: string, listeners: 'newest' | 'all', listener: Listener): () => void {
    if (typeof listener !== 'function') return () => {};
    const removals = subscribed.get(event) ?? new Set();
    subscribed.set(event, removals);
    if (listeners === 'newest') for (const remove of removals) remove();

    const stop = wire.on(event, (payload) =>
      listener(ALWAYS_A_RECORD.has(event) ? (payload ?? {}) : payload),
    );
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
    const stop = subscribe('midi:message', 'all', listener);
    const remove = () => {
      midiListeners.delete(listener);
      stop();
    };
    if (typeof listener === 'function') midiListeners.set(listener, remove);
    return remove;
  }

  const operations = Object.entries(requests).map(([name, { channel, complete }]) => [
    name,
    async (...given: unknown[]) => {
      const letKeysGo = ASKS_BY_DIALOG.has(channel) ? desktop.holdKeys() : () => {};
      try {
        const args = (complete as (...given: unknown[]) => unknown[])(...given);
        return await wire.request(channel, args);
      } finally {
        letKeysGo();
      }
    },
  ]);
  const subscriptionsByName = Object.entries(subscriptions).map(([name, { event, listeners }]) => [
    name,
    (listener: Listener) => subscribe(event, listeners, listener),
  ]);

  return {
    ...Object.fromEntries([...operations, ...subscriptionsByName]),
    onMidiMessage,
    /** One subscriber that fails doesn't stop the progress of the others. */
    onNativeWaveformProgress: (listener: Listener) =>
      subscribe('morvane-media:native-waveform-progress', 'all', (progress) => {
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
