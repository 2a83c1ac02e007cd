/*
 * Draws the application-wide preferences and a few facts that only the main process knows: recent
 * projects, the file association and the version details. Showing the page sends three independent
 * requests, and each one fills its own variable and redraws when it is answered. Until then the
 * page draws with placeholder values. Choices the operator makes are written to the settings copy,
 * while clearing the history and restoring the association go through the bridge first and change
 * the page only on success.
 */
import { html } from 'lit-html';
import type { FileAssociation } from '../../bridge/requests/diagnostics';
import type { Language } from '../../locales/languages';
import { ABOUT } from '../../morvane-core/about';
import { LANGUAGE } from '../../morvane-core/settings/language';
import { choiceField, shownField } from '../fields';
import { showError } from '../messages';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';
import { installUpdate } from '../update-installer';

/**
 * Minutes, stored as plain numbers under 'recovery.intervalMinutes'; 5 is offered as "5 Minutes".
 */
const INTERVALS = [1, 3, 5, 10, 15, 30];

export function createGeneralPage({
  bridge,
  copy,
  setting,
  save,
  redraw,
}: Pick<PageNeeds, 'bridge' | 'copy' | 'setting' | 'save' | 'redraw'>): SettingsPage {
  // The built-in details stand in until the bridge answers, and stay if it reports a failure.
  let about = ABOUT;
  let recentProjects: readonly string[] = [];
  /** Nothing until the main process has answered. */
  let association: Partial<FileAssociation> | undefined;

  async function askForRecentProjects(): Promise<void> {
    const reply = await bridge.getRecentProjects();
    // A failed reply keeps the list that is already shown.
    if (!reply.ok) return;
    recentProjects = reply.recentProjects.map(({ path }) => path);
    redraw();
  }

  async function askForAssociation(): Promise<void> {
    const reply = await bridge.getFileAssociationStatus();
    // A failure becomes an empty object and not undefined, because undefined means that the answer
    // is still awaited. With {} the badge changes from "Checking…" to "Unavailable", and both
    // buttons stay disabled.
    association = reply.ok ? reply : {};
    redraw();
  }

  async function askForAbout(): Promise<void> {
    const reply = await bridge.getAboutInfo();
    if (!reply.ok) return;
    about = reply;
    redraw();
  }

  function chooseLanguage(language: Language): void {
    copy.edit((document) => {
      document.interface.language = language;
    });
    // The edit above stores the choice, and this call switches the running page. Both are needed:
    // the language field reads its value from getLocale(), not from the settings copy.
    MorvaneI18n.setLocale(language);
  }

  async function chooseFolder(): Promise<void> {
    const reply = await bridge.selectProjectFolder();
    if (!reply.ok) {
      // Closing the folder dialog counts as not ok too, but it is no error, so it ends without a
      // message and the old folder stays.
      if (!reply.canceled) await showError('No folder was chosen', reply.error ?? '');
      return;
    }
    copy.edit(({ project }) => {
      project.defaultProjectFolder = reply.folder;
    });
  }

  async function clearHistory(): Promise<void> {
    const { ok } = await bridge.clearRecentProjects();
    // Both lists are emptied only once the main process has cleared its own; otherwise the page
    // would show an empty history that still exists.
    if (!ok) return;
    recentProjects = [];
    // Older versions kept the recent projects among the settings as well.
    copy.edit(({ project }) => {
      project.recentProjects = [];
    });
  }

  async function restoreAssociation(): Promise<void> {
    const { ok } = await bridge.restoreFileAssociation();
    // Only `registered` changes. `supported` and `packaged` are carried over, since the buttons
    // are enabled by them. After a failure the earlier status stays as it was.
    if (ok) association = { ...association, registered: true };
    redraw();
  }

  function drawAssociation() {
    const { supported, registered, packaged } = association ?? {};
    // The order of the tests matters: no answer yet, then registered, then the reason why not. A
    // reply with `registered` false and `supported` true gives the red-flag state 'problem' with
    // "Not Associated"; with `supported` false as well, the text is "Unavailable".
    const [state, text] = !association
      ? ['wait', 'Checking…']
      : registered
        ? ['ready', 'Associated']
        : ['problem', supported ? 'Not Associated' : 'Unavailable'];
    return section(
      'File Associations',
      html`<p>.tavl Tavolen Show Files</p>
        <p class="quiet">Open Tavolen project files directly from Windows Explorer.</p>
        <p class="badge badge-${state}">${text}</p>
        <div class="buttons">
          <button
            type="button"
            ?disabled=${!supported || !packaged}
            @click=${restoreAssociation}
          >Restore Association</button>
          <button
            type="button"
            ?disabled=${!supported}
            @click=${() => bridge.openDefaultAppsSettings()}
          >Windows Default Apps</button>
        </div>`,
    );
  }

  function drawRecentProjects() {
    // At most the first five are shown, in the order in which the main process sent them. Clear
    // History still clears all of them.
    const paths = recentProjects.slice(0, 5);
    return html`<div class="recent-projects">
      <div class="section-head">
        <h3>Recent Projects</h3>
        <button type="button" @click=${clearHistory}>Clear History</button>
      </div>
      ${
        paths.length > 0
          ? paths.map((path) => html`<p class="file-path" data-i18n-ignore>${path}</p>`)
          : html`<p class="quiet">No recent projects yet.</p>`
      }
    </div>`;
  }

  return {
    title: 'General',
    topic: 'Settings',
    about: 'Application-wide preferences for Tavolen.',

    // None of the three is awaited, so a slow answer to one doesn't hold back the others. They are
    // asked again whenever the page is shown.
    show() {
      askForRecentProjects();
      askForAssociation();
      askForAbout();
    },

    draw: () => html`<div class="columns">
      ${section(
        'Language',
        choiceField({
          label: 'Language',
          value: MorvaneI18n.getLocale(),
          choices: LANGUAGE.choices,
          write: chooseLanguage,
        }),
      )}
      ${section(
        'Interface',
        shownField('Theme', html`<span>Dark</span> <span class="quiet">Default</span>`),
        shownField('Accent Color', html`<span>Tavolen Blue</span>`),
        setting('interface.showMasterVolume', 'Show Master Volume beside Master VU'),
      )}
      ${section(
        'System Protection',
        setting(
          'systemProtection.preventSystemSleep',
          'Prevent Windows from sleeping while Tavolen is open',
        ),
      )}
      <section class="fields long-texts">
        <h2>Project</h2>
        ${setting('project.defaultProjectFolder', 'Default Project Folder', {
          placeholder: 'Select default folder',
          beside: html`<button type="button" @click=${chooseFolder}>Browse</button>`,
        })}
        ${drawRecentProjects()}
      </section>
      ${section(
        'Confirmations',
        setting('confirmations.deleteCue', 'Confirm before deleting cues'),
        setting('confirmations.closeUnsavedProject', 'Confirm before closing unsaved projects'),
        setting('confirmations.stopAllRunningCues', 'Confirm before stopping all running cues'),
      )}
      ${section(
        'Project Recovery',
        setting('recovery.autoRecovery', 'Auto-save recovery data'),
        setting('recovery.intervalMinutes', 'Recovery Interval', {
          choices: INTERVALS.map((minutes) => [minutes, `${minutes} Minutes`]),
        }),
      )}
      ${drawAssociation()}
      ${section(
        'About Tavolen',
        shownField('Version', about.version),
        shownField('Application', about.application),
        shownField('Engine', about.engine),
        shownField('Website', '—'),
        html`<button type="button" @click=${() => installUpdate({ bridge, save })}>
          Open Update Installer
        </button>`,
      )}
    </div>`,
  };
}
