import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { Directive, directive, type PropertyPart } from 'lit-html/directive.js';
import { live } from 'lit-html/directives/live.js';

/**
 * The controls of all pages, each with its label. They show a value and report what the operator
 * makes of it; a field that is being written in keeps its text whatever is drawn meanwhile.
 */
export interface Field<Value> {
  label: string;
  value: Value;
  /** Called with each key and each choice. */
  write(value: Value): void;
  disabled?: boolean;
  title?: string;
}

/** The operator has finished with a text: left the field, or pressed Enter. */
interface Written {
  left?(): void;
}

export interface NumberField extends Field<number>, Written {
  unit?: string;
  min?: number;
  max?: number;
  step?: number;
}

export interface TextField extends Field<string>, Written {
  placeholder?: string;
  /** Stands next to the field, such as a button. */
  beside?: TemplateResult;
  longest?: number;
  /** The operator's own words, in whatever language. */
  isName?: boolean;
  /** For texts of more than one line. */
  rows?: number;
}

export type Choice<Value> = readonly [value: Value, text: string];

/** With a value that none of the choices has, nothing is chosen. */
export interface ChoiceField<Value> extends Field<Value> {
  choices: readonly Choice<Value>[];
}

export function checkField({ label, value, write, disabled, title }: Field<boolean>) {
  return html`<label class="check-field" title=${title ?? nothing}>
    <input
      type="checkbox"
      .checked=${live(value)}
      ?disabled=${disabled}
      @change=${({ currentTarget }: Event) => write((currentTarget as HTMLInputElement).checked)}
    />
    <span>${label}</span>
  </label>`;
}

export function numberField(field: NumberField) {
  const { label, value, write, left, unit, min, max, step, disabled, title } = field;
  return labelled(
    field,
    html`<input
        id=${idOf(label)}
        type="number"
        min=${min ?? nothing}
        max=${max ?? nothing}
        step=${step ?? nothing}
        title=${title ?? nothing}
        ?disabled=${disabled}
        .value=${unlessWriting(String(value))}
        @input=${({ currentTarget }: Event) => {
          const { validity, valueAsNumber } = currentTarget as HTMLInputElement;
          // A minus alone is no number yet.
          if (!validity.badInput) write(valueAsNumber || 0);
        }}
        @change=${left}
      />${unit ? html`<span class="unit">${unit}</span>` : nothing}`,
  );
}

export function textField(field: TextField) {
  const { label, value, write, left, placeholder, beside, longest, rows, isName, disabled, title } =
    field;
  const report = ({ currentTarget }: Event) => write((currentTarget as HTMLInputElement).value);
  return labelled(
    field,
    rows
      ? html`<textarea
          id=${idOf(label)}
          rows=${rows}
          ?disabled=${disabled}
          .value=${unlessWriting(value)}
          @input=${report}
          @change=${left}
        ></textarea>`
      : html`<input
          id=${idOf(label)}
          class=${isName ? 'free-text' : nothing}
          type="text"
          spellcheck="false"
          autocomplete="off"
          title=${title ?? nothing}
          placeholder=${placeholder ?? nothing}
          maxlength=${longest ?? nothing}
          ?disabled=${disabled}
          .value=${unlessWriting(value)}
          @input=${report}
          @change=${left}
        />${beside}`,
  );
}

export function choiceField<Value>(field: ChoiceField<Value>) {
  const { label, value, write, choices, disabled, title } = field;
  const isListed = choices.some(([choice]) => choice === value);
  const report = ({ currentTarget }: Event) => {
    const chosen = choices.find(
      ([choice]) => String(choice) === (currentTarget as HTMLSelectElement).value,
    );
    if (chosen) write(chosen[0]);
  };
  return labelled(
    field,
    html`<select id=${idOf(label)} title=${title ?? nothing} ?disabled=${disabled} @change=${report}>
      <option hidden disabled value="" .selected=${live(!isListed)}></option>
      ${choices.map(
        ([choice, text]) =>
          html`<option value=${String(choice)} .selected=${live(choice === value)}>${text}</option>`,
      )}
    </select>`,
  );
}

/** A fact beside its label, where others have a field. */
export function shownField(label: string, value: unknown) {
  return html`<span class="field-label">${label}</span><span class="field-control">${value}</span>`;
}

function labelled({ label }: { label: string }, control: TemplateResult) {
  return html`<label class="field-label" for=${idOf(label)}>${label}</label
    ><span class="field-control">${control}</span>`;
}

/** The field's id. It is made of the label, since no page has two fields with the same one. */
function idOf(label: string): string {
  return `field-${label.toLowerCase().replace(/\W+/g, '-')}`;
}

const unlessWriting = directive(
  class extends Directive {
    render(text: string): unknown {
      return text;
    }

    override update({ element }: PropertyPart, [text]: [string]): unknown {
      const field = element as HTMLInputElement;
      if (field !== document.activeElement && field.value !== text) field.value = text;
      return noChange;
    }
  },
);
