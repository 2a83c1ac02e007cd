import { html, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { latinKey } from '../morvane-core/control/keys';
import { Scope } from '../morvane-core/scope';
import { findElement } from '../page/find-element';
import { isOverlayOpen } from '../page/overlays';
import { whoseKey, whoseNextKey } from '../page/typing/follow-keys';
import { leavesCommands } from '../page/typing/whose-key';
import type { PageNeeds, SettingsPage } from './settings-page';

/** What stands around the pages: the tree, the shown page's heading, and the way to each page. */
export interface Frame {
  draw(): void;
  /** Shows the page of this name, however it is written; another name changes nothing. */
  open(name: string): void;
}

/** Shows the first page until another is opened. */
export function createFrame(
  pages: Readonly<Record<string, SettingsPage>>,
  { copy, redraw, windowScope }: Pick<PageNeeds, 'copy' | 'redraw' | 'windowScope'>,
): Frame {
  const [tree, content] = [findElement('pageTree'), findElement('page')];
  const byKey = new Map(Object.entries(pages));
  let [shownKey = ''] = byKey.keys();
  /**
   * Ends when the page is left. Missing until the page is first drawn, since that has to wait for
   * the settings.
   */
  let shown: Scope | undefined;

  windowScope.own(() => shown?.end());

  function open(name: string): void {
    const key = name.trim().toLowerCase();
    if (!byKey.has(key)) return;
    if (key !== shownKey) {
      shown?.end();
      shown = undefined;
      shownKey = key;
      content.scrollTop = 0;
    }
    redraw();
  }

  function draw(): void {
    const page = byKey.get(shownKey);
    if (!page) return;
    if (!shown) {
      shown = new Scope();
      page.show?.(shown);
    }
    const { title, topic, about } = page;
    render(
      [...byKey].map(
        ([key, { title }]) => html`<button
          type="button"
          class="entry"
          data-page=${key}
          aria-current=${key === shownKey ? 'page' : 'false'}
          @click=${() => open(key)}
        ><span class="tree-mark" aria-hidden="true">${key === shownKey ? '▼' : '▶'}</span
        ><span>${title}</span></button>`,
      ),
      tree,
    );
    render(
      html`<header class="page-head">
          <p class="trail"><span>${title}</span><span class="trail-mark" aria-hidden="true">→</span><span>${topic}</span></p>
          <h1>${title}</h1>
          <p>${about}</p>
        </header>
        ${keyed(shownKey, page.draw())}`,
      content,
    );
  }

  window.addEventListener('keydown', (event) => {
    const isDuplicate = (event.ctrlKey || event.metaKey) && latinKey(event).toLowerCase() === 'd';
    const { duplicate } = byKey.get(shownKey) ?? {};
    if (!isDuplicate || !duplicate || !leavesCommands(whoseKey(event)) || isOverlayOpen()) return;
    event.preventDefault();
    if (!event.repeat) duplicate();
  });
  // When a field is left, it is drawn again: then it shows what became of its text.
  content.addEventListener('focusout', redraw);
  // A field that is being written in keeps its text. When another show was opened, that is a text of
  // the show before, and the next key would store it in the new one: so the field is left.
  copy.onTakeOver((from) => {
    const focused = document.activeElement;
    const isInField = focused instanceof HTMLElement && whoseNextKey() !== 'command';
    if (from === 'elsewhere' && isInField) focused.blur();
  });

  return { draw, open };
}
