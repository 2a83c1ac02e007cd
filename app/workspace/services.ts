import type { PageBridge } from '../bridge/page-bridge';
import type { Clock } from '../morvane-core/clock';
import type { Transport } from './audio-transport';
import type { Control } from './control';
import type { CueListView } from './cue-list';
import type { Media } from './media';
import type { Mixer } from './mixer';
import type { Playback } from './playback';
import type { Settings } from './settings';
import type { Cue, Show } from './show-model';
import type { Startup } from './startup';
import type { Video } from './video';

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

/** Writes a line for the operator, with the time, into the log panel. Never throws. */
export type Log = (message: string) => void;

/**
 * Notes an event, named in lower-case words with hyphens, in the diagnostic log on disk. Returns
 * at once and never throws. A "session-summary" also tells what the page knows of the session.
 */
export type WatchdogLog = (event: string, details?: Record<string, unknown>) => void;

/**
 * The cues that the bottom panel shows and changes. GO moves the selection on while somebody is
 * typing: what was begun stays with the cues that it was begun in.
 */
export interface EditInProgress {
  /** What the bottom panel shows: the cues of the edit in progress, else the selected ones. The primary one first. */
  readonly cues: readonly Cue[];
  /** Calls the listener when `cues` has changed. Returns the function that unsubscribes. */
  onChange(listener: () => void): () => void;
  /** Begins an edit of these cues; the function it returns ends it. */
  begin(store: () => void): () => void;
  /** Stores what was entered so far. */
  store(): void;
}
