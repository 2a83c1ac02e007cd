import type { Replaceable } from '../mixer/timeline';

/** What plays the mixer's sound: the devices of this machine, or what stands in for them. */
export interface OutputDevices {
  /** Resolves once the devices are known. */
  endpoints(): Promise<readonly Endpoint[]>;
  /** Rejects with a text for the operator. */
  open(endpoint: Endpoint, source: SoundSource): Promise<Sink>;
}

export interface Endpoint {
  id: string;
  name: string;
  direction: 'output' | 'input';
  isDefault: boolean;
  channels: number;
}

export interface Sink {
  /** From now on the device asks the source for sound. */
  start(): Promise<void>;
  stop(): void;
  close(): void;
  /** How long before it is heard sound is settled, in frames. */
  readonly lead: number;
  /** How often the sound came too late. */
  readonly gaps: number;
  /** Missing where the device keeps what it was given. */
  readonly replaceable?: Replaceable;
}

export interface SoundSource {
  /** Fills the buffer with the next frames, interleaved. */
  render(target: Float32Array, channels: number): void;
  /** How many voices were heard in the last frames. Timecode counts: its receivers miss every gap. */
  voices(): number;
  /** The device has gone. `error` is a text for the operator. */
  lost(error: string): void;
}

/** The form by which pages know an endpoint's id; the second braces hold the device's own. */
export function endpointId(direction: Endpoint['direction'], deviceId: string): string {
  return `{0.0.${direction === 'output' ? 0 : 1}.00000000}.{${deviceId}}`;
}

export const deviceIdOf = ({ id }: Endpoint) => id.slice(id.lastIndexOf('{') + 1, -1);
