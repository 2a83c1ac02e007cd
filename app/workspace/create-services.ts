import { createTransport } from './audio-transport/create';
import { createControl } from './control/create';
import { createCueListView } from './cue-list/create';
import { createInspector } from './inspector/create';
import { createLog } from './log';
import { createMedia } from './media/create';
import { createMixer } from './mixer/create';
import { createPlayback } from './playback/create';
import type { Services, World } from './services';
import { createSettings } from './settings/create';
import { createShow } from './show-model/create';
import { createStartup } from './startup/create';
import { createVideo } from './video/create';
import { createWatchdogLog } from './watchdog-log';
import { createWorkspaceWindow } from './window/create';
import { createEditInProgress } from './write-text';

/**
 * Builds every area once. Each keeps the record and finds the others in it once the page runs;
 * while it is being built they aren't there yet.
 */
export function createServices(world: World): Services {
  const services = { ...world } as Services;
  return Object.assign(services, {
    log: createLog(services),
    watchdogLog: createWatchdogLog(services),
    settings: createSettings(services),
    show: createShow(services),
    playback: createPlayback(services),
    transport: createTransport(services),
    mixer: createMixer(services),
    video: createVideo(services),
    media: createMedia(services),
    control: createControl(services),
    cueList: createCueListView(services),
    inspector: createInspector(services),
    workspaceWindow: createWorkspaceWindow(services),
    editInProgress: createEditInProgress(services),
    startup: createStartup(services),
  } satisfies Omit<Services, keyof World>);
}
