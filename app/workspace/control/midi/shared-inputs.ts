import type { MidiMessage } from '../../../bridge/requests/midi';
import { errorText } from '../../../morvane-core/error-text';
import { createQueue } from '../../../morvane-core/queue';
import type { Needs } from '../../services';

/** The MIDI inputs that several parts of the page listen to. Each is opened once for all of them. */
export interface RuntimeNativeMidiAuthority {
  /**
   * From now on this consumer hears these inputs and no others. An input that can't be opened is
   * left out, and tried again when it is asked for again. Resolves with the inputs that the
   * consumer has.
   */
  configureRuntimeNativeMidiConsumer(
    consumer: string,
    inputIds: Iterable<string>,
    hear: (message: MidiMessage) => void,
  ): Promise<ReadonlySet<string>>;
}

interface Consumer {
  held: Set<string>;
  hear(message: MidiMessage): void;
}

export function createRuntimeNativeMidiAuthority(
  services: Needs<'bridge' | 'log'>,
): RuntimeNativeMidiAuthority {
  const consumers = new Map<string, Consumer>();
  // Consumers are served one after the other, so that none counts on an input that another is still
  // opening: that may fail.
  const queue = createQueue();
  let unsubscribe: (() => void) | null = null;

  /** Inputs that can't be opened. They are tried again every few seconds, and the log says it once. */
  const refused = new Set<string>();

  const isHeld = (id: string) => [...consumers.values()].some(({ held }) => held.has(id));

  async function open(id: string): Promise<boolean> {
    try {
      const reply = await services.bridge.midiOpenInput(id);
      if (!reply.ok) throw new Error(reply.error);
    } catch (error) {
      if (!refused.has(id)) services.log(errorText(error));
      refused.add(id);
      return false;
    }
    refused.delete(id);
    return true;
  }

  async function close(id: string): Promise<void> {
    try {
      const reply = await services.bridge.midiCloseInput(id);
      if (!reply.ok) throw new Error(reply.error);
    } catch (error) {
      console.warn('Unable to close native MIDI input', id, errorText(error));
    }
  }

  function pass(message: MidiMessage): void {
    for (const [name, { held, hear }] of consumers) {
      if (!held.has(message.deviceId)) continue;
      try {
        hear(message);
      } catch (error) {
        console.warn('Native MIDI consumer failed', name, errorText(error));
      }
    }
  }

  return {
    configureRuntimeNativeMidiConsumer: (name, inputIds, hear) =>
      queue(async () => {
        const wanted = new Set(inputIds);
        const held = consumers.get(name)?.held ?? new Set<string>();
        consumers.set(name, { held, hear });
        for (const id of [...held]) {
          if (wanted.has(id)) continue;
          held.delete(id);
          if (!isHeld(id)) await close(id);
        }
        for (const id of wanted) {
          if (isHeld(id) || (await open(id))) held.add(id);
        }
        if (held.size === 0) consumers.delete(name);
        if (consumers.size > 0) unsubscribe ??= services.bridge.onMidiMessage(pass);
        else {
          unsubscribe?.();
          unsubscribe = null;
        }
        return held;
      }),
  };
}
