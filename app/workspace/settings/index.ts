import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { SettingAt, SettingsDocument } from '../../morvane-core/settings/document';
import type { ProjectSettings } from '../../morvane-core/shows/project-profiles';

/** What the operator has set, as it applies now. */
export interface Settings {
  /**
   * The settings that apply; the defaults until the first were read, but nothing from outside may
   * start cues yet.
   */
  readonly document: DeepReadonly<SettingsDocument>;
  /** The settings came from the file or went into it, so that saving them loses nothing. */
  readonly stored: boolean;
  /** Reads the file and applies what it holds. Always resolves; a failure stands in the log. */
  loadRuntimeSettings(): Promise<void>;
  /** From now on applies what the settings window saves. */
  bindRuntimeSettingsBridge(): void;
  /** Applies a whole document at once, everywhere. `source` says who asked. */
  applyRuntimeSettings(document: DeepReadonly<SettingsDocument>, source: string): void;
  /**
   * Applies the devices of a show at once. Resolves when the settings file has them, too, or can't
   * take them. Never rejects.
   */
  applyDevices(devices: ProjectSettings, source: string): Promise<void>;
  /** Applies one value, quick enough for a fader: `set('audio.masterDb', -6, 'master-fader')`. */
  set<Path extends string>(path: Path, value: SettingAt<Path>, source: string): void;
}
