import type { StartupCommand } from '../../bridge/operations';
import { getHotKeyName } from '../../morvane-core/control/key-holder';
import { errorText } from '../../morvane-core/error-text';
import type { Needs } from '../services';

/**
 * Opens what the operator chose: the first show once `settingsApply`, the others whenever they come.
 * Calls `firstOpened` when the first list can be seen. Then unsaved work is kept, and what a crash
 * has left of it is offered.
 */
export async function followStartupCommands(
  services: Needs<'bridge' | 'show' | 'control' | 'playback' | 'log'>,
  settingsApply: Promise<unknown>,
  firstOpened: () => void,
): Promise<void> {
  const { bridge, show, log } = services;
  const isNext = createCommandIntake();
  const waiting: StartupCommand[] = [];
  let take = (command: StartupCommand): unknown => waiting.push(command);
  bridge.onStartupCommand((command) => take(command));
  await settingsApply;

  let first: StartupCommand | undefined;
  try {
    const reply = await bridge.getStartupCommand();
    // After a crash the show is read again, and its drive may be gone.
    if (!reply.ok) log(`Open error: ${reply.error}`);
    first = (reply.ok && reply.command) || waiting.shift();
    if (first && isNext(first)) await runCommand(services, first);
  } catch (error) {
    log(`Workspace startup initialization failed: ${errorText(error)}`);
  }
  firstOpened();

  take = async (command) => {
    if (!isNext(command)) return;
    try {
      await runCommand(services, command);
    } catch (error) {
      log(`Startup command error: ${errorText(error)}`);
    }
  };
  for (const command of waiting) await take(command);

  show.startRecovery(first?.type === 'new' ? 'started new' : 'started');
  reportOpenShow(services);
}

/**
 * Lets each command through once: the main process may push a command and also answer it to the
 * page's question. A show can be opened again, since that is a new command.
 */
function createCommandIntake(): (command: StartupCommand) => boolean {
  let last = 0;
  return ({ number }) => {
    if (number <= last) return false;
    last = number;
    return true;
  };
}

/**
 * Opens a show or a new one. Asks first when the open show has unsaved changes, as the menu does.
 */
async function runCommand(
  { show, control, playback, log }: Needs<'show' | 'control' | 'playback' | 'log'>,
  command: StartupCommand,
): Promise<void> {
  const { source } = command;
  if (command.type === 'new') {
    if (await show.newProject()) control.emit('startup.newProject', { source });
  } else if (command.path === show.file.path && playback.activeCues().length > 0) {
    // Who starts the program again during the show looks for its window. Opening would stop all cues.
    log(`${command.path} is open already. Its cues go on.`);
  } else {
    await show.loadProjectFromPayload(command, { source });
  }
}

/**
 * Tells the main process which show is open, so that the page brings it again after a crash, and which
 * keys start its cues, so that the settings give them to no shortcut.
 */
function reportOpenShow({ bridge, show }: Needs<'bridge' | 'show'>): void {
  let reported = '';
  const report = () => {
    const cueKeys = show.lists
      .flatMap(({ cues }) => cues.filter(({ startRules }) => startRules?.hotCueEnabled))
      .flatMap(({ startRules }) => getHotKeyName(startRules ?? {}) || []);
    const open = { path: show.file.path, cueKeys };
    if (JSON.stringify(open) === reported) return;
    reported = JSON.stringify(open);
    bridge.reportOpenShow(open);
  };
  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'selection')) report();
  });
  report();
}
