import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { bindText, openText } from './text-field';

/** Stands in the place of a name while the operator writes another one. */
export interface NameField {
  name: string;
  label: string;
  longest?: number;
  store(name: string): void;
  /** The name isn't written any more: the field can go. */
  end(): void;
}

export function nameField({ name, label, longest, store, end }: NameField): TemplateResult {
  return html`<input
    class="free-text"
    type="text"
    spellcheck="false"
    data-i18n-ignore
    aria-label=${label}
    maxlength=${longest ?? 1000}
    value=${name}
    ${ref((field) => field instanceof HTMLInputElement && bindText(field, { store, end, endsByTab: true }))}
    ${ref(openWhenShown)}
  />`;
}

function openWhenShown(field: Element | undefined): void {
  if (field instanceof HTMLInputElement) queueMicrotask(() => openText(field));
}
