import type { Needs } from '../services';
import { createTargets, type Targets } from './actions/target';
import { type Completion, createCompletion } from './complete';
import { createGo, type Go } from './go';
import { createJoinGroup, type JoinGroup } from './join-group';
import { createLoops, type Loops } from './loops';
import { createMayStart, type MayStart } from './may-start';
import { createNextGo, type NextGo } from './next-go';
import { createPause, type Pause } from './pause';
import { type ActiveCues, createActiveCues } from './run/active-cues';
import { createDisplay, type Display } from './run/display';
import { createSchedule, type Schedule } from './schedule';
import { createSeek, type Seek } from './seek';
import { createShutdown, type Shutdown } from './shutdown';
import { createMediaPlayer, createStarts, type MediaPlayer, type Starts } from './start';
import { createStop, type Stop } from './stop';
import { createStopAll, type StopAll } from './stop-all';

/**
 * The parts of playback, one file a topic. They call each other in circles as the areas of the page
 * do, so they find each other here as well: a part is a factory that keeps the engine.
 */
export interface Engine
  extends ActiveCues,
    Go,
    MayStart,
    NextGo,
    Schedule,
    Completion,
    Pause,
    Seek,
    JoinGroup,
    Loops,
    MediaPlayer,
    Stop,
    StopAll,
    Shutdown,
    Targets,
    Display {
  readonly services: PlaybackServices;
  readonly starts: Starts;
}

export type PlaybackServices = Needs<
  | 'bridge'
  | 'show'
  | 'settings'
  | 'transport'
  | 'mixer'
  | 'video'
  | 'media'
  | 'control'
  | 'cueList'
  | 'inspector'
  | 'workspaceWindow'
  | 'editInProgress'
  | 'log'
  | 'watchdogLog'
  | 'clock'
>;

export function createEngine(services: PlaybackServices): Engine {
  const engine = { services } as Engine;
  return Object.assign(engine, {
    ...createActiveCues(engine),
    ...createGo(engine),
    ...createMayStart(engine),
    ...createNextGo(engine),
    ...createSchedule(engine),
    ...createCompletion(engine),
    ...createPause(engine),
    ...createSeek(engine),
    ...createJoinGroup(engine),
    ...createLoops(engine),
    ...createMediaPlayer(engine),
    ...createStop(engine),
    ...createStopAll(engine),
    ...createShutdown(engine),
    ...createTargets(engine),
    ...createDisplay(engine),
    starts: createStarts(engine),
  } satisfies Omit<Engine, 'services'>);
}
