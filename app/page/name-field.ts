import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';

/** Stands in the place of a name while the operator writes another one. */
export interface NameField {
  name: string;
  label: string;
  longest?: number;
  /** Called once: with the text when the field is left or by Enter, with null after Escape. */
  end(text: string | null): void;
}

export function nameField({ name, label, longest, end }: NameField): TemplateResult {
  let isOver = false;
  const endWith = (text: string | null) => {
    // The field that goes then loses the focus, which would end it once more.
    if (!isOver) {
      isOver = true;
      end(text);
    }
  };
  const textOf = ({ currentTarget }: Event) => (currentTarget as HTMLInputElement).value;
  return html`<input
    type="text"
    spellcheck="false"
    data-i18n-ignore
    aria-label=${label}
    maxlength=${longest ?? 1000}
    .value=${name}
    ${ref(selectWhole)}
    @blur=${(event: Event) => endWith(textOf(event))}
    @keydown=${(event: KeyboardEvent) => {
      // An input method has the first word: its Enter only takes what it proposes.
      if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      event.stopPropagation();
      endWith(event.key === 'Enter' ? textOf(event) : null);
    }}
  />`;
}

/** Selects the text as soon as the field stands in the page. */
function selectWhole(field: Element | undefined): void {
  if (!(field instanceof HTMLInputElement)) return;
  queueMicrotask(() => {
    field.focus();
    field.select();
  });
}
