import { APP_VERSION } from '../../morvane-core/app-version';
import type { Needs } from '../services';
import { type BindingNeeds, bindPage } from './bindings';
import { followStartupCommands } from './startup-commands';

export type StartupNeeds = BindingNeeds & Needs<'clock' | 'watchdogLog'>;

const VERSION = `v${APP_VERSION}`;

/**
 * Brings the page to life, and opens what the operator chose before the first list can be seen.
 * Nothing that fails on the way keeps the rest from working.
 */
export async function startUp(services: StartupNeeds): Promise<void> {
  const { settings, control, log, watchdogLog } = services;
  settings.bindRuntimeSettingsBridge();
  const settingsApply = settings.loadRuntimeSettings();
  bindPage(services);
  await followStartupCommands(services, settingsApply, () => {
    document.body.classList.remove('startup-workspace-pending');
    document.body.ariaBusy = null;
  });
  watchdogLog('session-summary', { stage: 'renderer-ready' });
  control.emit('app.ready', { version: VERSION, mode: 'observer' });
  log(`Tavolen ${VERSION} ready`);
}
