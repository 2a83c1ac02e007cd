import { html, nothing, render, type TemplateResult } from 'lit-html';
import { openForKeys } from './overlay-keys';

/** A box over the whole page, which can't be used until a button of the box answers. */
export interface Overlay<Answer> {
  /** `danger` is for what destroys something. */
  variant: 'danger' | 'warning' | 'info';
  title: string;
  message: string;
  /** A smaller text that may be somebody's name, so it is never translated. */
  detail?: string;
  /** Stands below the message. An element with `autofocus` has the focus at first. */
  content?: TemplateResult;
  /** In reading order. The last is the one that Enter presses, unless another has the focus. */
  buttons: readonly OverlayButton<Answer>[];
  /** The button that has the focus at first, if it isn't the last. */
  focus?: 'first';
  /** What Escape and a press beside the box answer. Without it only the buttons do. */
  dismissed?: Answer;
  /** Dismisses the box when there is nothing to answer any more. */
  isOver?: AbortSignal;
  /**
   * The box may stand for days. Films on the same display go before it, and it is there again after
   * them.
   */
  staysBehindFilms?: true;
}

/** A button either answers and closes the box, or does something and leaves it open. */
export type OverlayButton<Answer> =
  { text: string; answer: Answer } | { text: string; act: (button: HTMLButtonElement) => void };

const SIGNS = { danger: '!', warning: '⚠', info: 'i' };

/** The open overlays. The last one lies on top, and all keys are for it. */
const open: HTMLElement[] = [];

/** Keyboard shortcuts of the page rest while an overlay is open. */
export function isOverlayOpen(): boolean {
  return open.length > 0;
}

/**
 * Shows an overlay above all others until it is answered; then the focus is back where it was.
 * The second click of a double click answers nothing: it was meant for what the first one did.
 */
export function openOverlay<Answer>(overlay: Overlay<Answer>): Promise<Answer> {
  const { variant, title, message, detail, content, buttons, focus, dismissed } = overlay;
  const { staysBehindFilms = false, isOver } = overlay;
  if (isOver?.aborted && dismissed !== undefined) return Promise.resolve(dismissed);
  const dialog = document.createElement('dialog');
  dialog.className = `morvane-modal-overlay morvane-modal-${variant}`;
  dialog.dataset.morvaneModal = '1';
  dialog.ariaLabel = title;
  dialog.toggleAttribute('data-behind-films', staysBehindFilms);

  return new Promise((resolve) => {
    const end = new AbortController();
    const answer = (value: Answer) => {
      if (end.signal.aborted) return;
      end.abort();
      open.splice(open.indexOf(dialog), 1);
      dialog.close();
      dialog.remove();
      resolve(value);
    };
    const dismiss = () => dismissed !== undefined && answer(dismissed);
    isOver?.addEventListener('abort', dismiss, { signal: end.signal });
    const press = (button: OverlayButton<Answer>, click: MouseEvent) => {
      if (click.detail > 1) return;
      if ('answer' in button) answer(button.answer);
      else button.act(click.currentTarget as HTMLButtonElement);
    };
    const drawButton = (button: OverlayButton<Answer>) => html`<button
      type="button"
      @click=${(click: MouseEvent) => press(button, click)}
    >${button.text}</button>`;

    render(
      html`<div class="overlay-box">
        <h2><span aria-hidden="true">${SIGNS[variant]}</span> <span>${title}</span></h2>
        <p>${message}</p>
        ${detail ? html`<p class="overlay-detail" data-i18n-ignore>${detail}</p>` : nothing}
        ${content ?? nothing}
        <div class="overlay-buttons">${buttons.map(drawButton)}</div>
      </div>`,
      dialog,
    );
    // While an overlay is open, only what stands inside it can be used, so the next one is put
    // there.
    (open.at(-1) ?? document.body).append(dialog);
    open.push(dialog);
    const drawn = [...dialog.querySelectorAll<HTMLElement>('.overlay-buttons button')];
    const chosen = dialog.querySelector<HTMLElement>('[autofocus]');
    openForKeys(
      dialog,
      {
        buttons: drawn,
        first: chosen ?? (focus === 'first' ? drawn[0] : drawn.at(-1)),
        isOnTop: () => open.at(-1) === dialog,
        dismiss,
      },
      end.signal,
    );
    dialog.addEventListener('mousedown', (press) => {
      if (press.target !== dialog) return;
      press.preventDefault();
      if (press.detail < 2) dismiss();
    });
  });
}
