import { html, render } from 'lit-html';
import type { RecentProject } from '../bridge/requests/shows';
import { fileNameOf } from '../morvane-core/file-address';
import { findElement } from '../page/find-element';

/** Lists the shows that were open last, the newest selected, and has the chosen one opened. */
export function showRecentProjects(
  recent: readonly RecentProject[],
  open: (path: string) => void,
): void {
  const list = findElement('recentList');
  const openSelected = findElement('openSelectedBtn', HTMLButtonElement);

  const paths = recent.map(({ path }) => path);
  let selected = paths[0];

  function draw(): void {
    const entry = (path: string, at: number) => html`<div
      class="entry recent-project"
      role="option"
      tabindex="0"
      aria-selected=${path === selected}
      @click=${() => select(path)}
      @dblclick=${() => open(path)}
      @keydown=${(event: KeyboardEvent) => press(event, path)}
    >
      <b class="free-text" data-i18n-ignore>${fileNameOf(path) || 'Untitled'}</b>
      <span class="quiet">${at === 0 ? 'Most recent' : 'Recent project'}</span>
      <span class="quiet file-path" data-i18n-ignore title=${path}>${path}</span>
    </div>`;
    render(paths.map(entry), list);
  }

  function select(path: string): void {
    selected = path;
    draw();
  }

  function press(event: KeyboardEvent, path: string): void {
    const { key, currentTarget } = event;
    const step = { ArrowUp: -1, ArrowDown: 1 }[key];
    const next = step && list.children[paths.indexOf(path) + step];
    if (key === 'Enter' || key === ' ') {
      event.preventDefault();
      if (!event.repeat) open(path);
    } else if (next instanceof HTMLElement && currentTarget !== next) {
      event.preventDefault();
      next.focus();
      next.click();
    }
  }

  findElement('recentCount').textContent = String(paths.length);
  list.hidden = paths.length === 0;
  findElement('recentEmpty').hidden = paths.length > 0;
  openSelected.disabled = selected === undefined;
  openSelected.addEventListener('click', () => {
    if (selected !== undefined) open(selected);
  });
  draw();
}
