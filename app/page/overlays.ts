import { html, nothing, render, type TemplateResult } from 'lit-html';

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
 * Keys that are held and the second click of a double click answer nothing: they were meant for
 * what the operator did before.
 */
export function openOverlay<Answer>(overlay: Overlay<Answer>): Promise<Answer> {
  const { variant, title, message, detail, content, buttons, focus, dismissed } = overlay;
  const dialog = document.createElement('dialog');
  dialog.className = `morvane-modal-overlay morvane-modal-${variant}`;
  dialog.dataset.morvaneModal = '1';
  dialog.ariaLabel = title;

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
    document.body.append(dialog);
    dialog.showModal();
    open.push(dialog);
    const openedAt = performance.now();
    const drawn = [...dialog.querySelectorAll<HTMLElement>('.overlay-buttons button')];
    const primary = drawn.at(-1);
    const focused = dialog.querySelector<HTMLElement>('[autofocus]');
    (focused ?? (focus === 'first' ? drawn[0] : primary))?.focus();

    dialog.addEventListener('mousedown', (press) => {
      if (press.target !== dialog) return;
      press.preventDefault();
      if (press.detail < 2) dismiss();
    });
    let hasMovedFocus = false;
    window.addEventListener(
      'keydown',
      (event) => {
        if (open.at(-1) !== dialog) return;
        const { key } = event;
        if (key === 'Tab') hasMovedFocus = true;
        const isHeld = event.repeat || event.timeStamp < openedAt;
        // The browser itself presses the focused button by a blank. Whoever looks at the stage means GO
        // by it, and would say yes to what has just been asked, such as Stop All from another device.
        const isYes = !hasMovedFocus && drawn.length > 1 && primary?.matches(':focus');
        const isStrayBlank = key === ' ' && (isHeld || isYes);
        if (!isStrayBlank && key !== 'Enter' && key !== 'Escape') return;
        event.preventDefault();
        event.stopImmediatePropagation();
        if (isHeld || isStrayBlank) return;
        if (key === 'Escape') dismiss();
        else (dialog.querySelector<HTMLElement>('button:focus') ?? primary)?.click();
      },
      { capture: true, signal: end.signal },
    );
  });
}
