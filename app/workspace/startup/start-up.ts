import type { StartupCommand } from '../../bridge/operations';
import { APP_VERSION } from '../../morvane-core/app-version';
import { errorText } from '../../morvane-core/error-text';
import type { Needs } from '../services';
import { getSavedCues, readCueLists } from '../show-model';
import { type BindingNeeds, bindPage } from './bindings';
import { createCommandIntake } from './startup-command';

const VERSION = `v${APP_VERSION}`;

/**
 * Brings the page to life, and opens what the operator chose before the first list can be seen.
 * Nothing that fails on the way keeps the rest from working.
 */
export async function startUp(services: BindingNeeds): Promise<void> {
  const { bridge, settings, show, control, log } = services;
  settings.bindRuntimeSettingsBridge();
  const settingsApply = settings.loadRuntimeSettings();
  bindPage(services);

  const isNext = createCommandIntake();
  const waiting: StartupCommand[] = [];
  let take = (command: StartupCommand): unknown => waiting.push(command);
  bridge.onStartupCommand((command) => take(command));
  await settingsApply;

  let first: StartupCommand | undefined;
  try {
    const reply = await bridge.getStartupCommand();
    first = (reply.ok && reply.command) || waiting.shift();
    if (first && isNext(first)) await runCommand(services, first);
    else restoreLastList(services);
  } catch (error) {
    log(`Workspace startup initialization failed: ${errorText(error)}`);
  }
  document.body.classList.remove('startup-workspace-pending');
  document.body.ariaBusy = null;

  take = async (command) => {
    if (!isNext(command)) return;
    try {
      await runCommand(services, command);
    } catch (error) {
      log(`Startup command error: ${errorText(error)}`);
    }
  };
  for (const command of waiting) await take(command);

  show.startRecoverySnapshots();
  show.checkForProjectRecovery(first?.type === 'new' ? '' : undefined);
  reportOpenShow(services);
  control.emit('app.ready', { version: VERSION, mode: 'observer' });
  log(`Tavolen ${VERSION} ready`);
}

/** Tells the main process which show is open, so that the page brings it again after a crash. */
function reportOpenShow({ bridge, show }: Needs<'bridge' | 'show'>): void {
  let reported: string | null | undefined;
  const report = () => {
    const { path } = show.file;
    if (path === reported) return;
    reported = path;
    bridge.reportOpenShow(path);
  };
  show.onChange(report);
  report();
}

/**
 * Opens a show or a new one. Asks first when the open show has unsaved changes, as the menu does.
 */
async function runCommand(
  { show, control }: Needs<'show' | 'control'>,
  command: StartupCommand,
): Promise<void> {
  const { source } = command;
  if (command.type === 'open-project') await show.loadProjectFromPayload(command, { source });
  else if (await show.newProject()) control.emit('startup.newProject', { source });
}

/** Without a command, the page goes on with the visible list of its last run, which no file holds. */
function restoreLastList({ show, settings }: Needs<'show' | 'settings'>): void {
  const cues = getSavedCues();
  if (!Array.isArray(cues) || cues.length === 0) return;
  const { audio, control } = settings.document;
  const profiles = { audioOutputs: audio.outputProfiles, midi: control.midi.profiles ?? [] };
  show.replaceCueLists(readCueLists(cues, profiles));
  show.edit({}, (write) => write.file({ saved: false }));
}
