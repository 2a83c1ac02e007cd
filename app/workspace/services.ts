import type { PageBridge } from '../bridge/page-bridge';
import type { Clock } from '../morvane-core/clock';
import type { Transport } from './audio-transport';
import type { Control } from './control';
import type { CueListView } from './cue-list';
import type { Inspector } from './inspector';
import type { Media } from './media';
import type { Mixer } from './mixer';
import type { Playback } from './playback';
import type { Settings } from './settings';
import type { Cue, Show } from './show-model';
import type { Startup } from './startup';
import type { Video } from './video';
import type { WorkspaceWindow } from './window';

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
  inspector: Inspector;
  workspaceWindow: WorkspaceWindow;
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
 * Writes a line for the operator, with the time, into the log panel. Never throws. A refusal isn't
 * written again before any other line: a sensor may ask for the same fifty times a second.
 */
export type Log = (message: string, kind?: 'refusal') => void;

/**
 * Notes an event, named in lower-case words with hyphens, in the diagnostic log on disk while that
 * is switched on. Returns at once and never throws. A "session-summary" also tells what the page
 * knows of the session.
 */
export type WatchdogLog = (event: string, details?: Record<string, unknown>) => void;

/**
 * The cues that the bottom panel shows and changes. GO moves the selection on while somebody is
 * typing: what was begun stays with the cues that it was begun in.
 */
export interface EditInProgress {
  /** The cues that are held, else the selected ones. The primary one first. */
  readonly cues: readonly Cue[];
  /** Calls the listener when `cues` has changed. Returns the function that unsubscribes. */
  onChange(listener: () => void): () => void;
  /** Holds these cues until the answer is called. */
  hold(): () => void;
  /**
   * Lets the operator write a text of these cues in a field, which holds them from the first letter
   * until it is left. Returns what draws the field.
   */
  write(field: HTMLElement, text: CueText): () => void;
  /** Stores what is being written now, wherever that is. */
  store(): void;
}

/** A text of cues, as a field shows and stores it. */
export interface CueText {
  /** What the field shows. */
  show(cues: readonly Cue[]): string;
  /** Stores another text: when the field is left, and when GO comes or the show is saved meanwhile. */
  store(text: string, cues: readonly Cue[]): void;
  /** Hears of each letter. */
  type?(text: string, cues: readonly Cue[]): void;
  /** The field has been left. */
  left?(): void;
}
