import { html } from 'lit-html';
import type { Result } from '../../bridge/request';
import { copyText } from '../../page/copy-text';
import { openOverlay } from '../../page/overlays';
import { checkField } from '../fields';
import { audioRows, copyTextOf, systemRows, videoRows } from '../information-rows';
import { drawRows, type Row, showError, showNotice } from '../messages';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';

const LOGGING = 'Enable Logging';
const COPY = 'Copy Information';
const EXPORT = 'Export Diagnostics';

/** The page "Advanced". What its buttons do is done at once, and doesn't wait for Apply. */
export function createAdvancedPage({
  bridge,
  clock,
  copy,
  redraw,
}: Pick<PageNeeds, 'bridge' | 'clock' | 'copy' | 'redraw'>): SettingsPage {
  /** The titles of the actions that aren't answered yet. */
  const underWay = new Set<string>();

  /** Resolves with the reply; a failure is shown first, with the action's own words if it has none. */
  async function ask<Reply>(
    title: string,
    request: () => Promise<Result<Reply>>,
    failure: string,
  ): Promise<Reply | undefined> {
    underWay.add(title);
    redraw();
    const reply = await request();
    underWay.delete(title);
    redraw();
    if (reply.ok) return reply;
    if (!reply.canceled) await showError(title, reply.error || failure);
    return undefined;
  }

  async function setLogging(enabled: boolean): Promise<void> {
    const stored = await ask(
      LOGGING,
      () => bridge.setAdvancedLogging(enabled),
      'Unable to update logging.',
    );
    if (!stored) return;
    copy.learn(({ advanced }) => {
      advanced.logging.enableLogging = enabled;
    });
  }

  async function showInformation(title: string, rows: readonly Row[]): Promise<void> {
    const copyRows = (button: HTMLButtonElement) => {
      if (!copyText(copyTextOf(rows))) return;
      button.textContent = 'Copied';
      clock.after(1000, () => {
        button.textContent = COPY;
      });
    };
    await openOverlay({
      variant: 'info',
      title,
      message: '',
      content: drawRows(rows),
      buttons: [
        { text: COPY, act: copyRows },
        { text: 'Close', answer: true },
      ],
      focus: 'first',
      dismissed: true,
    });
  }

  async function exportDiagnostics(): Promise<void> {
    const snapshot = {
      capturedAt: clock.date().toISOString(),
      settingsTab: 'advanced',
      openerTitle: '',
      currentProject: '',
      activeCueCount: null,
    };
    const exported = await ask(
      EXPORT,
      () => bridge.exportDiagnostics(snapshot),
      'Unable to export diagnostics.',
    );
    if (!exported) return;
    await showNotice('Diagnostics Exported', 'The diagnostics package was saved successfully.');
  }

  async function restoreDefaults(): Promise<void> {
    const isWanted = await openOverlay({
      variant: 'danger',
      title: 'Restore Defaults',
      message: 'Restore Tavolen settings to default?',
      content: html`<p>Projects and media will not be affected.</p>
        <p>The pages General and Playback stay as they are.</p>`,
      buttons: [
        { text: 'Cancel', answer: false },
        { text: 'Restore', answer: true },
      ],
      focus: 'first',
      dismissed: false,
    });
    if (!isWanted) return;
    const restored = await ask(
      'Restore Defaults',
      () => bridge.restoreDefaultSettings(),
      'Unable to restore defaults.',
    );
    if (!restored) return;
    await showNotice(
      'Settings Restored',
      'Tavolen settings were restored, but for those of the pages General and Playback. Projects, media, recent projects, and logs were preserved.',
    );
  }

  /** A button that says what it does while its action is under way. */
  function action(title: string, working: string, act: () => void, looks = '') {
    const isUnderWay = underWay.has(title);
    // A click brings back a file dialog that lies forgotten behind the window.
    const isDisabled = isUnderWay && title !== EXPORT;
    return html`<button type="button" class="wide ${looks}" ?disabled=${isDisabled} @click=${act}>
      ${isUnderWay ? working : title}
    </button>`;
  }

  /** A button that shows what the main process knows. */
  function information<Reply>(
    title: string,
    request: () => Promise<Result<Reply>>,
    rowsOf: (reply: Reply) => Row[],
    failure: string,
  ) {
    return action(title, 'Loading...', async () => {
      const reply = await ask(title, request, failure);
      if (reply) await showInformation(title, rowsOf(reply));
    });
  }

  return {
    title: 'Advanced',
    topic: 'Support / Diagnostics',
    about: 'Logging, diagnostics, and safe settings maintenance.',
    draw: () => html`<div class="columns">
      ${section(
        'Logging',
        checkField({
          label: LOGGING,
          value: copy.document.advanced.logging.enableLogging,
          disabled: underWay.has(LOGGING),
          write: setLogging,
        }),
        action('Open Log Folder', 'Opening...', () =>
          ask('Open Log Folder', () => bridge.openLogFolder(), 'Unable to open the log folder.'),
        ),
      )}
      ${section(
        'Diagnostics',
        information(
          'System & Device Information',
          () => bridge.getSystemDeviceInformation(),
          ({ info }) => systemRows(info),
          'Information unavailable.',
        ),
        information(
          'Audio Diagnostics',
          () => bridge.getAudioDiagnostics(),
          ({ diagnostics }) => audioRows(diagnostics),
          'Diagnostics unavailable.',
        ),
        information(
          'Video Diagnostics',
          () => bridge.getVideoDiagnostics(),
          ({ diagnostics }) => videoRows(diagnostics),
          'Diagnostics unavailable.',
        ),
        action(EXPORT, 'Exporting...', exportDiagnostics),
      )}
      ${section(
        'Settings',
        action('Restore Defaults', 'Restore Defaults', restoreDefaults, 'danger'),
      )}
    </div>`,
  };
}
