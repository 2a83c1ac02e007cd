import {
  type Cue,
  getTargetNumber,
  groupByNumber,
  isControlCue,
  isNonPlayableCue,
} from '../../show-model';
import type { ActionTarget } from '..';
import type { Engine } from '../engine';

export interface Targets {
  resolveActionTarget(source: Cue): ActionTarget;
  /** What a control cue acts on, or what is wrong with its target, for the cue table. */
  getCueListActionDisplay(cue: Cue): string;
}

const FAULTS = {
  not_found: 'Not Found',
  self_target: 'Self Target',
  multiple_matches: 'Multiple Matches',
  non_playable: 'Not Playable',
};

export function createTargets({ services }: Pick<Engine, 'services'>): Targets {
  /**
   * The cues of the show by their numbers, since the cue table asks for each of its rows. Null once
   * the show has changed.
   */
  let byNumber: ReadonlyMap<string, readonly Cue[]> | null = null;
  let isListening = false;

  function cuesOf(number: string): readonly Cue[] {
    const { show } = services;
    if (!isListening) {
      isListening = true;
      show.onChange((changes) => {
        if (changes.some(({ what }) => what !== 'selection' && what !== 'file')) byNumber = null;
      });
    }
    byNumber ??= groupByNumber(show.lists.flatMap(({ cues }) => cues));
    return byNumber.get(number) ?? [];
  }

  function resolveActionTarget(source: Cue): ActionTarget {
    const number = getTargetNumber(source);
    if (number === '') return { status: 'empty', number };
    const [cue, ...others] = cuesOf(number);
    if (!cue) return { status: 'not_found', number };
    if (others.length > 0) return { status: 'multiple_matches', number };
    if (cue === source) return { status: 'self_target', number };
    if (isNonPlayableCue(cue)) return { status: 'non_playable', number };
    return { status: 'ok', number, cue };
  }

  return {
    resolveActionTarget,

    getCueListActionDisplay(cue) {
      if (!isControlCue(cue)) return '';
      const target = resolveActionTarget(cue);
      if (target.status === 'empty') return '⚠ No Target';
      const what =
        target.status === 'ok' ? target.cue.name || 'Unnamed Cue' : FAULTS[target.status];
      return `${target.number} (${what})`;
    },
  };
}
