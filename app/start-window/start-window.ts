import { translatePage } from '../locales/translate-page';
import { errorText } from '../morvane-core/error-text';
import { fileNameOf } from '../morvane-core/file-address';
import { findElement } from '../page/find-element';
import { initMorvaneFocusModality } from '../page/focus-mode';
import { showRecentProjects } from './recent-projects';

const actions = [
  { button: 'newProjectBtn', action: 'new', busy: 'Creating project...' },
  { button: 'openProjectBtn', action: 'open', busy: 'Opening project...' },
  { button: 'resumeSessionBtn', action: 'resume', busy: 'Working...' },
  { button: 'settingsBtn', action: 'settings', busy: 'Working...' },
  { button: 'exitBtn', action: 'exit', busy: 'Working...' },
] as const;

function say(text: string): void {
  findElement('readyText').textContent = text;
}

async function run(action: string, busy = 'Working...', payload = {}): Promise<void> {
  say(busy);
  try {
    const reply = await PageBridge.startWindowAction(action, payload);
    if (!reply.ok && reply.error) throw new Error(reply.error);
    say('Ready');
  } catch (error) {
    console.error(error);
    // It stays until the next command: where no dialog can be shown, it stands nowhere else.
    say(errorText(error));
  }
}

async function showData(): Promise<void> {
  const reply = await PageBridge.getStartWindowData();
  if (!reply.ok) console.error('Unable to load start data', reply.error);
  showRecentProjects(reply.ok ? reply.recentProjects : [], (path) =>
    run('open-recent', undefined, { path }),
  );
  const last = reply.ok && reply.lastSession?.path;
  if (!last) return;
  const hint = findElement('resumeHint');
  hint.dataset.i18nIgnore = '';
  hint.textContent = fileNameOf(last) || 'Untitled';
  findElement('resumeSessionBtn').removeAttribute('disabled');
}

initMorvaneFocusModality();
translatePage(PageBridge);
for (const { button, action, busy } of actions) {
  findElement(button).addEventListener('click', () => run(action, busy));
}
showData();
