import type { TemplateResult } from 'lit-html';
import type { DeepReadonly } from '../morvane-core/deep-readonly';
import type { SettingAt, SettingsDocument } from '../morvane-core/settings/document';
import { type Kind, kindAt } from '../morvane-core/settings/kinds';
import { settingAt, withValue } from '../morvane-core/settings/path';
import { PLAIN_SETTINGS } from '../morvane-core/settings/plain-settings';
import { sanitize } from '../morvane-core/settings/sanitize';
import {
  type Choice,
  checkField,
  choiceField,
  type NumberField,
  numberField,
  type TextField,
  textField,
} from './fields';
import type { WorkingCopy } from './working-copy';

type Options<Value> = Partial<
  Pick<
    NumberField & TextField,
    'unit' | 'min' | 'max' | 'step' | 'placeholder' | 'beside' | 'disabled' | 'title'
  >
> & {
  choices?: readonly Choice<Value>[];
  /** The operator has just changed it. */
  changed?(): void;
};

/** The path, when a setting stands there: a misspelt one is refused by the compiler. */
type PathIn<Settings, Path extends string> = [SettingAt<Path, Settings>] extends [never]
  ? never
  : Path;

/**
 * Draws the plain setting at a dotted path with its label, and stores there what the operator
 * enters. What it is decides how: a switch, a number, a text, or a list where there are `choices`.
 */
export type Setting<Settings = SettingsDocument> = <Path extends string>(
  path: PathIn<Settings, Path>,
  label: string,
  options?: Options<SettingAt<Path, Settings>>,
) => TemplateResult;

/** The plain settings of the whole document. */
export function createSetting(copy: WorkingCopy): Setting {
  return settingsOf<SettingsDocument>({
    read: () => copy.document,
    kindOf: (path) => kindAt(PLAIN_SETTINGS, path),
    edit: copy.edit,
    clean: sanitize,
    note(path, value) {
      const { developerMode, debugMessages } = copy.document.advanced.developer;
      if (!developerMode || !debugMessages) return;
      console.info(`[Settings Command] ${path} = ${JSON.stringify(value)} — Applied`);
    },
  });
}

/** The plain settings of any record, such as a profile. */
export function settingsOf<Settings extends object>(source: {
  read(): DeepReadonly<Settings>;
  edit(change: (settings: Settings) => void): void;
  /** What can be entered, where that is known. */
  kindOf?(path: string): Kind<unknown> | undefined;
  /** Turns the settings into what would be stored of them. Called whenever a field is left. */
  clean?(settings: DeepReadonly<Settings>): Settings;
  note?(path: string, value: unknown): void;
}): Setting<Settings> {
  const { read, edit, kindOf, clean, note } = source;

  function write(path: string, value: unknown): void {
    edit((settings) => Object.assign(settings, withValue(settings, path.split('.'), value)));
    note?.(path, value);
  }

  return (path: string, label: string, options: Options<unknown> = {}) => {
    const kind = kindOf?.(path);
    const { choices = kind?.choices, changed, ...looks } = options;
    const value = settingAt(read(), path);
    const field = {
      label,
      min: kind?.min,
      max: kind?.max,
      ...looks,
      write(value: unknown) {
        write(path, value);
        changed?.();
      },
      left() {
        const kept = clean && settingAt(clean(read()), path);
        if (clean && kept !== settingAt(read(), path)) write(path, kept);
      },
    };
    if (choices) return choiceField({ ...field, choices, value });
    if (typeof value === 'boolean') return checkField({ ...field, value });
    if (typeof value === 'number') return numberField({ ...field, value });
    return textField({ ...field, value: String(value) });
  };
}
