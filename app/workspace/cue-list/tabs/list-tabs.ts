import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { findElement } from '../../../page/find-element';
import { nameField } from '../../../page/name-field';
import { oncePerFrame } from '../../../page/once-per-frame';
import { countText } from '../../count-text';
import { MorvaneLifecycleDebugCounters } from '../../lifecycle-counters';
import type { Needs } from '../../services';
import type { CueList } from '../../show-model';
import { openListMenu } from './list-menu';

/** The tab under the pointer. */
export function tabAt({ target }: Pick<Event, 'target'>): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('[data-cue-list]') : null;
}

export function listOfTab({ show }: Needs<'show'>, tab: HTMLElement | null): CueList | undefined {
  return show.lists.find(({ id }) => id === tab?.dataset.cueList);
}

/**
 * Draws a tab for each list, and lets the operator show, name, move and delete them.
 * `countProblems` tells how many cues of a list have problems. Returns what draws the tabs again,
 * for news of these.
 */
export function showListTabs(
  services: Needs<'show' | 'clock'>,
  countProblems: (list: CueList) => number,
): () => void {
  const { show, clock } = services;
  const strip = findElement('cueListTabs');
  const addButton = findElement('addCueListTab');
  let renamed: CueList | null = null;

  function draw(): void {
    MorvaneLifecycleDebugCounters.renderCueListTabsCalls += 1;
    if (renamed && !show.lists.includes(renamed)) renamed = null;
    const tabs = repeat(
      show.lists,
      ({ id }) => id,
      (list) => (list === renamed ? fieldOf(list) : tab(list)),
    );
    render(tabs, strip);
  }

  function tab(list: CueList) {
    const { id, name, cues } = list;
    const faulty = countProblems(list);
    const problems = faulty > 0 ? `, ${faulty} with problems` : '';
    return html`<button
      type="button"
      role="tab"
      class="cue-list-tab free-text"
      data-i18n-ignore
      data-cue-list=${id}
      aria-selected=${list === show.visible}
      title=${`${name} — ${countText(cues.length, 'cue')}${problems}`}
    >${faulty > 0 ? html`<span class="tab-warning">⚠</span> ` : ''}${name} (${cues.length})</button>`;
  }

  function fieldOf(list: CueList) {
    const { name } = list;
    return nameField({
      name,
      label: `Rename ${name}`,
      store: (text) => show.renameCueList(list, text),
      end: () => endRename(list),
    });
  }

  function rename(list: CueList): void {
    renamed = list;
    draw();
  }

  function endRename(list: CueList): void {
    renamed = null;
    const hadFocus = strip.contains(document.activeElement);
    draw();
    if (hadFocus) strip.querySelectorAll('button')[show.lists.indexOf(list)]?.focus();
  }

  const drawSoon = oncePerFrame(clock, draw);
  const revealSoon = oncePerFrame(clock, () => {
    const active = strip.querySelector('[aria-selected="true"]');
    active?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  });
  show.onChange((changes) => {
    if (changes.some(({ what }) => what === 'lists' || what === 'rows')) drawSoon();
    if (changes.some(({ what }) => what === 'lists')) revealSoon();
  });

  // When a renaming ends, the tabs move. So a press elsewhere doesn't end it at once: it waits
  // until the press has become a click.
  const keepField = (event: MouseEvent) => {
    if (renamed && event.target !== strip.querySelector('input')) event.preventDefault();
  };
  const leaveField = () => strip.querySelector('input')?.blur();
  strip.addEventListener('mousedown', keepField);
  addButton.addEventListener('mousedown', keepField);
  addButton.addEventListener('click', () => {
    leaveField();
    show.addCueList();
  });
  strip.addEventListener('click', (event) => {
    const list = listOfTab(services, tabAt(event));
    if (!list) return;
    leaveField();
    show.edit({ unsaved: false }, (write) => write.visible(list));
  });
  strip.addEventListener(
    'wheel',
    ({ deltaX, deltaY }) => {
      if (deltaX === 0) strip.scrollLeft += deltaY;
    },
    { passive: true },
  );
  strip.addEventListener('dblclick', (event) => {
    const list = listOfTab(services, tabAt(event));
    if (list) rename(list);
  });
  strip.addEventListener('contextmenu', (event) => {
    const list = listOfTab(services, tabAt(event));
    if (list) openListMenu(services, event, list, () => rename(list));
  });
  draw();
  return drawSoon;
}
