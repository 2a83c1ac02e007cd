/*
 * Counts for each input how often a page has subscribed, and opens or closes the input by that
 * count. The first subscription opens it, and the last one released closes it through `drop`,
 * which both ways of releasing use. Messages go to the pages counted under their device.
 */
import type { Events, PageLoad, Result } from '../../bridge/operations';
import type { Skipped } from '../../bridge/request';
import type { MidiMessage } from '../../bridge/requests/midi';
import type { MidiEngine } from '../../morvane-native/midi';

interface SubscriptionNeeds {
  midi: Pick<MidiEngine, 'listInputs' | 'openInput' | 'closeInput'>;
  push<E extends keyof Events>(page: PageLoad, event: E, payload: Events[E]): void;
}

/** Which pages hear which MIDI inputs. An input is open as long as any page wants it. */
export function createMidiSubscriptions({ midi, push }: SubscriptionNeeds) {
  /** How often each page has subscribed, by input. */
  const subscribers = new Map<string, Map<PageLoad, number>>();

  function drop(page: PageLoad, id: string, times: number): void {
    const pages = subscribers.get(id);
    const count = pages?.get(page);
    // Releasing what was never subscribed does nothing, so a page can't close an input for others.
    if (!pages || !count) return;
    // With a count of 2, one release leaves 1 and the page still listens. An infinite `times` is
    // never below the count, so it removes the page at once.
    if (count > times) {
      pages.set(page, count - times);
      return;
    }
    pages.delete(page);
    if (pages.size > 0) return;
    subscribers.delete(id);
    midi.closeInput(id);
  }

  return {
    addNativeMidiInputSubscription(
      page: PageLoad,
      id: string,
    ): Result<{ deviceId: string; deviceName: string }> {
      if (id === '') return { ok: false, error: 'No MIDI input selected.' };
      const input = midi.listInputs().find((port) => port.id === id);
      if (!input) return { ok: false, error: 'Native MIDI input is unavailable.' };
      let pages = subscribers.get(id);
      if (!pages) {
        const opened = midi.openInput(id);
        // Nothing has been recorded yet, so the next subscription tries to open the input again.
        if (!opened.ok) return opened;
        pages = new Map();
        subscribers.set(id, pages);
      }
      pages.set(page, (pages.get(page) ?? 0) + 1);
      return { ok: true, deviceId: id, deviceName: input.name };
    },

    releaseNativeMidiInputSubscription(
      page: PageLoad,
      id: string,
    ): Result<{ deviceId?: string } & Skipped> {
      if (id === '') return { ok: true, skipped: true };
      drop(page, id, 1);
      return { ok: true, deviceId: id };
    },

    releaseMidiSubscriptionsOfWindow(page: PageLoad): void {
      // `drop` may delete entries, hence the copy of the keys.
      for (const id of [...subscribers.keys()]) drop(page, id, Number.POSITIVE_INFINITY);
    },

    sendNativeMidiMessageToSubscribers(message: MidiMessage): void {
      // A page that subscribed twice is one key here and gets the message once.
      for (const page of subscribers.get(message.deviceId)?.keys() ?? []) {
        push(page, 'midi:message', message);
      }
    },
  };
}
