import {
  type Cue,
  getCueRuntimeState,
  isEmptyGroup,
  isGroupCue,
  isPlayableCue,
} from '../show-model';
import type { Engine } from './engine';
import type { ActiveCue, Phase } from './run/active-cue';
import { isEnding } from './run/phase';
import { getActiveBranch, type Run } from './run/run';

/** Whether a cue may start now. Every start asks here, and nobody else refuses one. */
export interface MayStart {
  /** `starter`: the run that starts the cue, unless the operator, a device or a follow does. */
  mayStart(cue: Cue, starter?: Pick<Run, 'phase'> | null): StartVerdict;
  logRefusal(refusal: StartRefusal, cue: Cue): void;
  /** The run, and those that it started, as far as other cues have replaced their pictures. */
  findReplaced(run: Run): readonly ActiveCue[];
}

export type StartVerdict =
  | 'starts'
  /** What is left of the cue's last run ends at once. */
  | 'starts anew'
  /** The cue runs, but another film has taken the place of its picture, which is shown again. */
  | 'is shown again'
  | StartRefusal;

export type StartRefusal = 'stopping' | 'disabled' | 'empty' | 'paused' | 'preparing' | 'running';

/** All that counts when a cue is to start. */
export interface StartWish {
  /** The sound engine changes, another show is opened, or this one is closed. */
  isShuttingDown: boolean;
  /** How far the run has got that starts the cue: its group, a Play cue or timecode. */
  starter: Phase | null;
  /** A group without enabled children is empty. */
  cue: 'playable' | 'disabled' | 'empty';
  /** How far the cue's own last run has got, while there is one. */
  own: { phase: Phase; isPaused: boolean; isPreparing: boolean; isReplaced: boolean } | null;
}

/**
 * Stop All refuses nothing by itself: it ends what runs when it is confirmed, and what GO starts
 * beside its fades stays. But whatever is being stopped starts nothing more.
 */
export function judgeStart({ isShuttingDown, starter, cue, own }: StartWish): StartVerdict {
  if (isShuttingDown || (starter && isEnding({ phase: starter }))) return 'stopping';
  if (cue === 'disabled') return 'disabled';
  const running = own && !isEnding(own) ? own : null;
  if (running?.isPaused) return 'paused';
  if (cue === 'empty') return 'empty';
  if (running?.isReplaced) return 'is shown again';
  if (running) return running.isPreparing ? 'preparing' : 'running';
  return own ? 'starts anew' : 'starts';
}

export function createMayStart(engine: Engine): MayStart {
  const { services } = engine;

  function stateOf(cue: Cue): StartWish['cue'] {
    if (!isPlayableCue(cue)) return 'disabled';
    return isEmptyGroup(cue, services.show.homeOf(cue)?.cues ?? []) ? 'empty' : 'playable';
  }

  function findReplaced(run: Run): readonly ActiveCue[] {
    const branch = getActiveBranch(run, engine.activeCues());
    return services.video.findReplaced(branch.filter(({ phase }) => phase === 'playing'));
  }

  return {
    mayStart(cue, starter) {
      const own = engine.getActiveCue(cue);
      return judgeStart({
        isShuttingDown: engine.isShuttingDown() || services.show.file.replacing,
        starter: starter?.phase ?? null,
        cue: stateOf(cue),
        own: own
          ? {
              phase: own.phase,
              isPaused: own.pausedAt !== null,
              isPreparing: getCueRuntimeState(cue) === 'PREPARING',
              isReplaced: findReplaced(own).length > 0,
            }
          : null,
      });
    },
    findReplaced,
    logRefusal: (refusal, cue) => services.log(tellRefusal(refusal, cue), 'refusal'),
  };
}

function tellRefusal(refusal: StartRefusal, cue: Cue): string {
  const { number, name } = cue;
  const kind = isGroupCue(cue) ? 'Group' : 'Cue';
  switch (refusal) {
    case 'stopping':
      return `Playback is stopping: cue ${number} was not started`;
    case 'disabled':
      return `${kind} ${number} ${name} is disabled and was skipped`;
    case 'empty':
      return `Group ${number} has no enabled child cues`;
    case 'preparing':
      return `Cue ${number} is preparing output. Please wait.`;
    case 'paused':
    case 'running':
      return `${kind} ${number} is already active`;
  }
}
