import type { StartupCommand } from '../bridge/operations';
import { translatePage } from '../locales/translate-page';
import { createSystemClock } from '../morvane-core/clock';
import { initMorvaneFocusModality } from '../page/focus-mode';
import { createServices } from './services';

const { bridge, settings, cueList, startup } = createServices({
  bridge: PageBridge,
  clock: createSystemClock(),
});
const title = document.getElementById('projectTitle');
let lastCommand = 0;

/** The same command may arrive twice: pushed, and as an answer. */
function take(command: StartupCommand | null): void {
  if (!command || command.number <= lastCommand) return;
  lastCommand = command.number;
  const name = command.type === 'new' ? 'Untitled' : fileName(command.path);
  if (title) title.textContent = `Tavolen - ${name} - Main Cue List`;
  bridge.setWindowTitle('Tavolen');
}

function fileName(path: string): string {
  return path.replace(/^.*[\\/]/, '');
}

initMorvaneFocusModality();
translatePage(bridge);
settings.bindRuntimeSettingsBridge();
settings.loadRuntimeSettings();
cueList.initCueListTabs();
startup.start();

bridge.onStartupCommand(take);
bridge.getStartupCommand().then((reply) => take(reply.ok ? reply.command : null));

bridge.onAppCloseRequest(async ({ requestId }) => {
  await bridge.ackWindowCloseRequest(requestId);
  await bridge.confirmWindowClose(requestId);
});
