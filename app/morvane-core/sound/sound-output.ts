/**
 * What the mixer's thread and the hidden page that plays its sound say to each other. Beside these
 * messages, which are JSON, the page asks for a block of sound with the number of the start in a
 * `Uint32Array`, and gets one or two, interleaved, as a `Float32Array`.
 */
export type ToSoundOutput =
  /**
   * Answered with `opened` or `failed`. An output that was open before is closed. All sound for this
   * one will have so many channels.
   */
  | { do: 'open'; deviceId: string; channels: number }
  /** Answered with `started` or `failed`. */
  | { do: 'start'; number: number }
  | { do: 'stop' }
  /**
   * Nothing has sounded for a while, so the page may try to ask for sound one block less far ahead.
   */
  | { do: 'shorten-lead' }
  | { do: 'close' };

export type FromSoundOutput =
  /** At first, and whenever they change. */
  { devices: SoundDevice[] } | { opened: true } | { started: true } | { failed: string } | Lead;

/** Sound came too `late`, or nearly so; from now on it is asked for so many frames ahead. */
export interface Lead {
  late: boolean;
  lead: number;
}

/** What the device takes at once, and what is asked for at once, in frames: 11 ms. */
export const BLOCK = 512;
/** One block is on its way while another is in reserve. */
export const FIRST_LEAD = 2 * BLOCK;

export interface SoundDevice {
  /** The browser's own id, in hexadecimal digits. */
  id: string;
  label: string;
  kind: 'audiooutput' | 'audioinput';
  isDefault: boolean;
  channels: number;
}

/** How the page finds the mixer: set before its first script runs. */
export interface SoundOutputWindow {
  mixer: { address: string; protocols: string[] };
}
