import type { MidiMessage, MidiPort } from '../../../bridge/requests/midi';
import { errorText } from '../../../morvane-core/error-text';
import { createQueue } from '../../../morvane-core/queue';
import type { Needs } from '../../services';
import type { RuntimeNativeMidiAuthority } from './shared-inputs';

/** A part of the page that listens to those MIDI inputs that the settings name. */
export interface MidiConsumer {
  readonly name: string;
  /** Whether the part wants any input, plugged in or not. */
  isNeeded(): boolean;
  choose(inputs: readonly MidiPort[]): string[];
  hear(message: MidiMessage): void;
}

/** An input that is plugged in while the page runs is heard after this time at most. */
const REFRESH_MS = 3000;

/**
 * Returns a function that opens the inputs that the consumers want. It does so again and again, since
 * devices come and go, as long as a consumer wants any.
 */
export function createMidiRefresh(
  services: Needs<'bridge' | 'clock' | 'inspector'>,
  inputs: RuntimeNativeMidiAuthority,
  consumers: readonly MidiConsumer[],
): () => void {
  const queue = createQueue();
  let cancelNext = () => {};

  async function openInputs(): Promise<void> {
    const listed = await listInputs(services);
    services.inspector.refreshAutomationMidiProfiles(listed);
    for (const consumer of consumers) {
      const wanted = consumer.isNeeded() ? consumer.choose(listed) : [];
      await inputs.configureRuntimeNativeMidiConsumer(consumer.name, wanted, consumer.hear);
    }
    cancelNext();
    const isAnyNeeded = consumers.some((consumer) => consumer.isNeeded());
    if (isAnyNeeded) cancelNext = services.clock.after(REFRESH_MS, refresh);
  }

  function refresh(): void {
    queue(openInputs);
  }
  return refresh;
}

export async function listInputs({ bridge }: Needs<'bridge'>): Promise<readonly MidiPort[]> {
  try {
    return await bridge.midiListInputs();
  } catch (error) {
    console.warn('The MIDI inputs could not be listed', errorText(error));
    return [];
  }
}
