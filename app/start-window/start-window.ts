import { translatePage } from '../locales/translate-page';

const READY = 'Ready';
const ERROR_SHOWN_MS = 1800;

const actions = [
  { button: 'newProjectBtn', action: 'new', busy: 'Creating project...' },
  { button: 'settingsBtn', action: 'settings', busy: 'Working...' },
  { button: 'exitBtn', action: 'exit', busy: 'Working...' },
];

const status = document.getElementById('readyText');

function say(text: string): void {
  if (status) status.textContent = text;
}

async function run(action: string): Promise<void> {
  const reply = await PageBridge.startWindowAction(action);
  if (!reply.ok && reply.error) throw new Error(reply.error);
}

for (const { button, action, busy } of actions) {
  document.getElementById(button)?.addEventListener('click', () => {
    say(busy);
    run(action).then(
      () => say(READY),
      (error) => {
        console.error(error);
        say('Error');
        setTimeout(say, ERROR_SHOWN_MS, READY);
      },
    );
  });
}

translatePage(PageBridge);
