import type { ShortcutAssignments } from '../control/shortcuts';
import type { ValuesOf } from './kinds';
import type { PLAIN_SETTINGS } from './plain-settings';
import type {
  AudioEngine,
  AudioProfile,
  MidiProfile,
  NetworkProfile,
  VideoOutputProfile,
} from './profiles';

export const SETTINGS_VERSION = 2;

type PlainSettings = ValuesOf<typeof PLAIN_SETTINGS>;

/** Everything that the operator has set: the plain settings, and the devices and shortcuts. */
export interface SettingsDocument extends PlainSettings {
  schemaVersion: number;
  /** Kept as it is; nothing reads it. */
  startup: Record<string, unknown>;
  shortcuts: ShortcutAssignments;
  network: { profiles: NetworkProfile[] };
  control: PlainSettings['control'] & { midi: MidiControl };
  audio: PlainSettings['audio'] & {
    engine: AudioEngine;
    /** Comes with the show; 0 until a show has set it. */
    masterDb?: number;
    outputProfiles: AudioProfile[];
    inputProfiles: AudioProfile[];
  };
  video: PlainSettings['video'] & { outputProfiles: VideoOutputProfile[] };
}

/** Profiles where there are any, else the single input and output of older documents. */
export interface MidiControl {
  profiles?: MidiProfile[];
  activeProfileId?: string;
  enabled?: boolean;
  input?: string;
  output?: string;
}

/** What stands at a dotted path of the settings, like "audio.masterDb". */
export type SettingAt<Path extends string, Section = SettingsDocument> = Path extends keyof Section
  ? Section[Path]
  : Path extends `${infer Key extends keyof Section & string}.${infer Rest}`
    ? SettingAt<Rest, Section[Key]>
    : never;
