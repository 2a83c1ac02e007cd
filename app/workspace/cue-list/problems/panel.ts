/*
 * Turns the warnings of all cues into rows, cut into blocks of `AT_ONCE`, and draws one more block
 * with each frame. `panel`, `blocks` and `stopDrawing` are shared by all steps: `panel` is null
 * while closed, and `stopDrawing` calls off the block still to come. Opening starts with no
 * blocks, while a refresh leaves the old ones in sight until new ones take their place. A row
 * leads back to its cue by click or key, and a double click goes on to the routing tab.
 */
import { html, nothing, render } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import type { Needs } from '../../services';
import {
  type Cue,
  type CueList,
  getCueTypeIcon,
  getFoldedGroups,
  getParentGroupInfo,
} from '../../show-model';
import type { CueWarning } from './warnings';

/** Lists the problems of all lists as they are when it opens, with the way to each. */
export interface ProblemsPanel {
  show(): void;
  /** Draws the panel again when it is open. */
  refresh(): void;
}

interface Problem {
  cue: Cue;
  /** Counted from 1. */
  row: number;
  warning: CueWarning;
  /** The list whose first problem this is, where the show has several. */
  begins: CueList | null;
}

/** So many problems are drawn with each frame: a GO would have to wait for thousands. */
const AT_ONCE = 50;

export function createProblemsPanel(
  services: Needs<'bridge' | 'clock' | 'show' | 'control' | 'cueList' | 'inspector'>,
  warningsOf: (cue: Cue) => readonly CueWarning[],
): ProblemsPanel {
  const { show, cueList, inspector } = services;
  let panel: HTMLElement | null = null;

  /** What the panel shows, `AT_ONCE` in each. */
  let blocks: (readonly Problem[])[] = [];
  let stopDrawing = () => {};

  // `show` calls this too, so it must cope with no panel being there. If the drawing weren't
  // stopped, a later frame would put a block into the emptied `blocks`.
  function close(): void {
    stopDrawing();
    panel?.remove();
    panel = null;
    blocks = [];
  }

  // Answers false when no list holds the cue: the rows keep the cues of the last look, and one may
  // have been deleted since. The list is made visible and the folded groups around the cue are
  // opened before it is selected, so that there is a row to scroll to.
  function select(cue: Cue): boolean {
    const home = show.homeOf(cue);
    if (!home) return false;
    if (home !== show.visible) show.edit({ unsaved: false }, (write) => write.visible(home));
    const { cues } = home;
    const folded = getFoldedGroups(getParentGroupInfo(cue, cues), cues);
    show.edit({ undo: false }, (write) => {
      for (const group of folded) write.cue(group, { collapsed: false });
    });
    cueList.selectCue(cue);
    // With the next frame the table has drawn the selected row.
    services.clock.frame(() => {
      document.querySelector('.cue-row.selected')?.scrollIntoView({ block: 'center' });
    });
    return true;
  }

  function openRouting(cue: Cue): void {
    // The browser sends two clicks ahead of a double click, so the cue is usually selected by now;
    // `select` is called again for its answer.
    if (select(cue) && inspector.hasTab(cue, 'routing')) inspector.showPropertiesTab('routing');
  }

  function openAudioSettings(event: Event): void {
    // The button lies within the row, whose own click would select the cue as well.
    event.stopPropagation();
    close();
    const target = { tabId: 'audio', source: 'cue-problems' };
    services.control.emit('settings.opened', target);
    void services.bridge.openSettings({ ...target, refreshAudio: true });
  }

  const setting = html`<button
    type="button"
    title="Open Audio Settings"
    @click=${openAudioSettings}
    @dblclick=${(event: Event) => event.stopPropagation()}
  >Setting</button>`;

  const drawProblem = ({ cue, row, warning, begins }: Problem) => {
    const press = (event: KeyboardEvent) => {
      // Keys pressed on the Setting button bubble up to the row and are left to that button.
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return;
      event.preventDefault();
      // A held key is still kept from scrolling the page, but selects only once.
      if (!event.repeat) select(cue);
    };
    return html`${begins ? html`<h3 data-i18n-ignore>${begins.name}</h3>` : nothing}<div
      class="problem"
      role="button"
      tabindex="0"
      @click=${() => select(cue)}
      @dblclick=${() => openRouting(cue)}
      @keydown=${press}
    >
      <span class="warning-icon" role="img" aria-label=${warning.title}>⚠</span>
      <span data-i18n-ignore>${cue.number || String(row).padStart(3, '0')}</span>
      <span aria-hidden="true">${getCueTypeIcon(cue)}</span>
      <span class="free-text" data-i18n-ignore>${cue.name || 'Untitled Cue'}</span>
      <span>${warning.message}</span>
      <span>${warning.code === 'audio_routing' ? setting : nothing}</span>
    </div>`;
  };

  function findProblems(): Problem[] {
    const hasSeveral = show.lists.length > 1;
    // `row` is taken before the warnings are spread out, so it counts cues and not problems. If
    // the third cue is the first faulty one and has two warnings, both get row 3, and only the
    // first of them carries the list for the heading.
    return show.lists.flatMap((list) =>
      list.cues
        .flatMap((cue, at) => warningsOf(cue).map((warning) => ({ cue, row: at + 1, warning })))
        .map((problem, at) => ({ ...problem, begins: hasSeveral && at === 0 ? list : null })),
    );
  }

  const heads = ['Status', 'Cue', 'Type', 'Name', 'Problem', 'Setting'];

  function draw(into: HTMLElement): void {
    render(
      html`<header>
          <h2>Cue Problems</h2>
          <button type="button" aria-label="Close" @click=${close}>×</button>
        </header>
        ${
          blocks.length === 0
            ? html`<p>No cue problems detected.</p>`
            : html`<div class="problem problem-head">${heads.map((head) => html`<span>${head}</span>`)}</div>
              <div class="problem-rows">${blocks.map((block) =>
                guard([block], () => html`<div>${block.map(drawProblem)}</div>`),
              )}</div>`
        }`,
      into,
    );
  }

  /** Puts the problems as they are now in the place of those that are shown. */
  function bringUpToDate(into: HTMLElement): void {
    const problems = findProblems();
    const count = Math.ceil(problems.length / AT_ONCE);
    // Blocks beyond the new count go at once: with 120 problems `count` is 3, so of five old
    // blocks two are dropped, and the rest are replaced by 50, 50 and 20 problems. With none,
    // `count` is 0 and `draw` shows the text for an empty list.
    blocks.length = Math.min(blocks.length, count);
    const drawFrom = (at: number) => {
      // `slice` makes a new array, which is how `guard` knows that this block must be drawn again
      // and the others needn't.
      if (at < count) blocks[at] = problems.slice(at * AT_ONCE, (at + 1) * AT_ONCE);
      draw(into);
      if (at + 1 < count) stopDrawing = services.clock.frame(() => drawFrom(at + 1));
    };
    // An earlier run still under way would mix blocks of its older problems with the new ones.
    stopDrawing();
    drawFrom(0);
  }

  return {
    show() {
      close();
      panel = document.createElement('section');
      panel.id = 'cueProblemsPanel';
      panel.ariaLabel = 'Cue Problems';
      bringUpToDate(panel);
      document.body.append(panel);
    },
    refresh() {
      if (panel) bringUpToDate(panel);
    },
  };
}
