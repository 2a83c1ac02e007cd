import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { SettingAt, SettingsDocument } from '../../morvane-core/settings/document';
import type { RuntimeFlags } from '../../morvane-core/settings/runtime-flags';

/** What the operator has set, as it applies now. */
export interface Settings {
  /** The settings that apply; the defaults until the first were read. */
  readonly document: DeepReadonly<SettingsDocument>;
  /** The same, where a running part asks all the time. */
  readonly flags: RuntimeFlags;
  /** The settings came from the file or went into it, so that saving them loses nothing. */
  readonly stored: boolean;
  /** Reads the file and applies what it holds. Always resolves; a failure stands in the log. */
  loadRuntimeSettings(): Promise<void>;
  /** From now on applies what the settings window saves. */
  bindRuntimeSettingsBridge(): void;
  /** Applies a whole document at once, everywhere. `source` says who asked. */
  applyRuntimeSettings(document: DeepReadonly<SettingsDocument>, source: string): void;
  /** Applies one value, quick enough for a fader: `set('audio.masterDb', -6, 'master-fader')`. */
  set<Path extends string>(path: Path, value: SettingAt<Path>, source: string): void;
}
