import type { PageBridge } from '../bridge/page-bridge';
import type { Clock } from '../morvane-core/clock';
import { createTransport, type Transport } from './audio-transport';
import { type Control, createControl } from './control';
import { type CueListView, createCueListView } from './cue-list';
import { createEditInProgress, type EditInProgress } from './edit-in-progress';
import { createLog, type Log } from './log';
import { createMedia, type Media } from './media';
import { createMixer, type Mixer } from './mixer';
import { createPlayback, type Playback } from './playback';
import { createSettings, type Settings } from './settings';
import { createShow, type Show } from './show-model';
import { createStartup, type Startup } from './startup';
import { createVideo, type Video } from './video';
import { createWatchdogLog, type WatchdogLog } from './watchdog-log';

/** What the areas of the workspace page offer each other. */
export interface Services extends World {
  log: Log;
  watchdogLog: WatchdogLog;
  settings: Settings;
  show: Show;
  playback: Playback;
  transport: Transport;
  mixer: Mixer;
  video: Video;
  media: Media;
  control: Control;
  cueList: CueListView;
  editInProgress: EditInProgress;
  startup: Startup;
}

/** What the page is given from outside. */
export interface World {
  bridge: PageBridge;
  clock: Clock;
}

/** The services that an area or one of its files depends on, to be read at a glance. */
export type Needs<Name extends keyof Services> = Pick<Services, Name>;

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
    editInProgress: createEditInProgress(services),
    startup: createStartup(services),
  } satisfies Omit<Services, keyof World>);
}
