import { html } from 'lit-html';
import { VIDEO_LIMITS } from '../../../morvane-core/video/limits';
import { type Choice, checkField, choiceField, numberField, textField } from '../../fields';
import type { MappingEditor } from '../editor';

/**
 * The fields of a zone or mask. Each belongs to the item that it was drawn for. It stores every
 * key, and until it is left all of them make one step for Undo.
 */
export function fieldsOf<Item extends { id: string }>(
  editor: MappingEditor,
  item: Item,
  change: (step: string | null, change: (item: Item) => Item) => void,
) {
  const write =
    <Key extends keyof Item>(key: Key) =>
    (value: Item[Key]) =>
      change(`${item.id} ${String(key)}`, (item) => ({ ...item, [key]: value }));
  return {
    text: (key: keyof Item & 'name', label: string) =>
      textField({
        label,
        isName: true,
        value: String(item[key]),
        longest: VIDEO_LIMITS.letters,
        write: (text) => write(key)(text as Item[typeof key]),
        left: editor.end,
      }),
    number: (key: keyof Item, label: string, min = 0) =>
      numberField({
        label,
        value: Math.round(Number(item[key])),
        min,
        write: (number) => write(key)(number as Item[typeof key]),
        left: editor.end,
      }),
    check: (key: keyof Item, label: string) =>
      checkField({
        label,
        value: item[key] === true,
        write: (isOn) => change(null, (item) => ({ ...item, [key]: isOn })),
      }),
    choice: <Key extends keyof Item>(
      key: Key,
      label: string,
      choices: readonly Choice<Item[Key]>[],
    ) =>
      choiceField({
        label,
        value: item[key],
        choices,
        write: (value) => change(null, (item) => ({ ...item, [key]: value })),
      }),
  };
}

/** A button of a row in which one can be on. */
export const toolButton = (
  sign: string,
  hint: string,
  isActive: boolean,
  act: () => void,
) => html`<button
  type="button"
  title=${hint}
  aria-label=${hint}
  aria-pressed=${isActive}
  @click=${act}
>${sign}</button>`;
