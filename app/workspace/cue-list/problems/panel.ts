import { html, nothing, render } from 'lit-html';
import type { Needs } from '../../services';
import { type Cue, getCueTypeIcon, getFoldedGroups, getParentGroupInfo } from '../../show-model';
import type { CueWarning } from './warnings';

/** Lists the problems of the visible list as they are when it opens, with the way to each. */
export interface ProblemsPanel {
  show(): void;
  /** Draws the panel again when it is open. */
  refresh(): void;
}

interface Problem {
  cue: Cue;
  /** From 1. */
  row: number;
  warning: CueWarning;
}

export function createProblemsPanel(
  services: Needs<'bridge' | 'clock' | 'show' | 'control' | 'cueList' | 'inspector'>,
  warningsOf: (cue: Cue) => readonly CueWarning[],
): ProblemsPanel {
  const { show, cueList, inspector } = services;
  let panel: HTMLElement | null = null;

  function close(): void {
    panel?.remove();
    panel = null;
  }

  function select(cue: Cue): boolean {
    const { cues } = show.visible;
    if (!cues.includes(cue)) return false;
    const folded = getFoldedGroups(getParentGroupInfo(cue, cues), cues);
    show.edit({}, (write) => {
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
    if (select(cue) && inspector.hasTab(cue, 'routing')) inspector.showPropertiesTab('routing');
  }

  function openAudioSettings(event: Event): void {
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

  const drawProblem = ({ cue, row, warning }: Problem) => {
    const press = (event: KeyboardEvent) => {
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return;
      event.preventDefault();
      if (!event.repeat) select(cue);
    };
    return html`<div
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
      <span data-i18n-ignore>${cue.name || 'Untitled Cue'}</span>
      <span>${warning.message}</span>
      <span>${warning.code === 'audio_routing' ? setting : nothing}</span>
    </div>`;
  };

  function draw(into: HTMLElement): void {
    const problems = show.visible.cues.flatMap((cue, at) =>
      warningsOf(cue).map((warning) => ({ cue, row: at + 1, warning })),
    );
    const heads = ['Status', 'Cue', 'Type', 'Name', 'Problem', 'Setting'];
    render(
      html`<header>
          <h2>Cue Problems</h2>
          <button type="button" aria-label="Close" @click=${close}>×</button>
        </header>
        ${
          problems.length === 0
            ? html`<p>No cue problems detected.</p>`
            : html`<div class="problem problem-head">${heads.map((head) => html`<span>${head}</span>`)}</div>
              <div class="problem-rows">${problems.map(drawProblem)}</div>`
        }`,
      into,
    );
  }

  return {
    show() {
      close();
      panel = document.createElement('section');
      panel.id = 'cueProblemsPanel';
      panel.ariaLabel = 'Cue Problems';
      draw(panel);
      document.body.append(panel);
    },
    refresh() {
      if (panel) draw(panel);
    },
  };
}
