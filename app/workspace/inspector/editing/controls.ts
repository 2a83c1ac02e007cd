import { BULK_MIXED_VALUE, type Choice, type Entry, type FieldView } from './field';

/**
 * The elements in which fields are shown and changed. A group of radio buttons is a `fieldset`, and
 * so is one of boxes: its value is the JSON of all that are ticked.
 */

const MIXED_LABEL = '— Multiple Values —';

export function isTextControl(control: HTMLElement): boolean {
  return (
    control instanceof HTMLTextAreaElement ||
    (control instanceof HTMLInputElement && !['checkbox', 'color'].includes(control.type))
  );
}

/** What the screen calls a control: "Name" for the field behind "Name:". */
export function wordOf(control: HTMLElement): string {
  const [label] = 'labels' in control ? (control.labels as NodeListOf<HTMLLabelElement>) : [];
  const word = label && (label.querySelector('span') ?? label).textContent;
  return (word || control.ariaLabel || '').trim().replace(/:$/, '');
}

export function readControl(control: HTMLElement): Entry {
  if (control instanceof HTMLFieldSetElement) {
    const ticked = [...control.querySelectorAll<HTMLInputElement>(':checked')];
    const values = ticked.map(({ value }) => value);
    return holdsRadios(control) ? (values[0] ?? '') : JSON.stringify(values);
  }
  if (control instanceof HTMLInputElement && control.type === 'checkbox') return control.checked;
  return valued(control).value;
}

/** Writes only what differs: a caret and an open list stay as they are. */
export function writeControl(control: HTMLElement, value: Entry | null): void {
  if (control instanceof HTMLFieldSetElement) {
    const ticked = holdsRadios(control) ? [value] : JSON.parse(String(value || '[]'));
    for (const one of control.querySelectorAll('input')) one.checked = ticked.includes(one.value);
  } else if (control instanceof HTMLInputElement && control.type === 'checkbox') {
    control.checked = value === true;
    control.indeterminate = value === null;
  } else if (control instanceof HTMLInputElement && control.type === 'color') {
    // A colour field always shows some colour. Where cues differ it is one that nobody would
    // choose, since to choose the colour that is shown counts as no entry.
    control.value = value === null ? '#010101' : String(value || control.defaultValue);
  } else if (control instanceof HTMLSelectElement) {
    markMixed(control, value === null);
    control.value = value === null ? BULK_MIXED_VALUE : String(value);
  } else {
    const text = value === null ? '' : String(value);
    if (valued(control).value !== text) valued(control).value = text;
  }
}

/** Shows what a view says beside the value. `own` is what the page's HTML says of the control. */
export function describeControl(
  control: HTMLElement,
  { value, isDisabled, hint }: FieldView,
  own: { title: string; placeholder: string },
): void {
  control.classList.toggle('bulk-mixed-value', value === null);
  if ('disabled' in control && control.disabled !== isDisabled) control.disabled = isDisabled;
  const title = hint || own.title;
  if (control.title !== title) control.title = title;
  if ('placeholder' in control) {
    const others = control.id === 'propName' ? hint : 'Multiple Values';
    const placeholder = value === null ? others : own.placeholder;
    if (control.placeholder !== placeholder) control.placeholder = placeholder;
  }
}

/**
 * Offers these choices in a list or as boxes. If they are there already, an open list stays open.
 */
export function writeChoices(control: HTMLElement, choices: readonly Choice[]): void {
  const make: (choice: Choice) => Element = control instanceof HTMLSelectElement ? optionOf : boxOf;
  const wanted = choices.map(make);
  const offered = [...control.children].filter((one) => !isMixedOption(one));
  const isOffered =
    offered.length === wanted.length &&
    offered.every((one, at) => one.isEqualNode(wanted[at] ?? null));
  if (!isOffered) control.replaceChildren(...wanted);
}

function boxOf({ value, text }: Choice): HTMLLabelElement {
  const box = Object.assign(document.createElement('input'), { type: 'checkbox', value });
  const name = Object.assign(document.createElement('span'), { textContent: text });
  // The operator has named the choice.
  name.dataset.i18nIgnore = '';
  const label = document.createElement('label');
  label.append(box, name);
  return label;
}

function holdsRadios(group: HTMLFieldSetElement): boolean {
  return group.querySelector('[type="radio"]') !== null;
}

function optionOf({ value, text, isGone = false }: Choice): HTMLOptionElement {
  const option = new Option(text, value);
  option.hidden = isGone;
  return option;
}

function markMixed(list: HTMLSelectElement, isMixed: boolean): void {
  const option = [...list.options].find(isMixedOption);
  if (isMixed && !option) list.prepend(new Option(MIXED_LABEL, BULK_MIXED_VALUE));
  if (!isMixed) option?.remove();
}

function isMixedOption(one: Element): boolean {
  return one instanceof HTMLOptionElement && one.value === BULK_MIXED_VALUE;
}

function valued(control: HTMLElement): { value: string } {
  if ('value' in control && typeof control.value === 'string') return control as { value: string };
  throw new Error(`Nothing can be entered in ${control.id}.`);
}
