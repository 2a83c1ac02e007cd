import type { TemplateResult } from 'lit-html';
import type { SettingAt } from '../morvane-core/settings/document';
import { settingAt, withValue } from '../morvane-core/settings/path';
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
  Pick<NumberField & TextField, 'unit' | 'min' | 'max' | 'step' | 'disabled' | 'title'>
> & {
  choices?: readonly Choice<Value>[];
  /** The operator has just changed it. */
  changed?(): void;
};

/**
 * Draws the plain setting at a dotted path with its label, and stores there what the operator
 * enters. Its kind decides how: a switch, a number, a text, or a list where there are `choices`.
 */
export type Setting = <Path extends string>(
  path: Path,
  label: string,
  options?: Options<SettingAt<Path>>,
) => TemplateResult;

export function createSetting(copy: WorkingCopy): Setting {
  function write(path: string, value: unknown): void {
    copy.edit((document) => Object.assign(document, withValue(document, path.split('.'), value)));
    const { developerMode, debugMessages } = copy.document.advanced.developer;
    if (developerMode && debugMessages) {
      console.info(`[Settings Command] ${path} = ${JSON.stringify(value)} — Applied`);
    }
  }

  function setting(path: string, label: string, options: Options<unknown> = {}): TemplateResult {
    const { choices, changed, ...looks } = options;
    const value: unknown = settingAt(copy.document, path);
    const field = {
      label,
      ...looks,
      write(value: unknown) {
        write(path, value);
        changed?.();
      },
      /** What can't be stored as it was entered becomes what would be stored. */
      left() {
        const kept: unknown = settingAt(sanitize(copy.document), path);
        if (kept !== settingAt(copy.document, path)) write(path, kept);
      },
    };
    if (choices) return choiceField({ ...field, choices, value });
    if (typeof value === 'boolean') return checkField({ ...field, value });
    if (typeof value === 'number') return numberField({ ...field, value });
    return textField({ ...field, value: String(value) });
  }

  return setting;
}
