import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { Holdings } from '../holdings';
import type { HybridPlan } from './preparation-plan';
import type { Preparations, WantedSound } from './preparations';

/** The cues whose sound is ready ahead of GO, or on its way there. */
export interface PreparedCues {
  readonly all: readonly PreparedCue[];
  /** Has the sound ready as its file is now. */
  hold(wanted: CueToPrepare): PreparedCue;
  drop(prepared: PreparedCue): void;
}

export interface CueToPrepare {
  /** Cues that play the same share it. */
  key: string;
  cue: Cue;
  plan: HybridPlan;
  sound: WantedSound;
}

export interface PreparedCue extends CueToPrepare {
  state: 'preparing' | 'ready' | 'failed';
  error: string;
  holdings: Holdings;
  /** Resolves when it is ready or has failed. */
  settled: Promise<void>;
}

export function createPreparedCues(
  services: Needs<'control'>,
  preparations: Pick<Preparations, 'ready'>,
): PreparedCues {
  const byKey = new Map<string, PreparedCue>();

  function change(prepared: PreparedCue, state: PreparedCue['state'], error = ''): void {
    if (prepared.holdings.ended || (state === prepared.state && error === prepared.error)) return;
    Object.assign(prepared, { state, error });
    tell(prepared);
  }

  function tell({ cue, state, error }: PreparedCue): void {
    services.control.emitCue('audio.preparation.state', cue, { state, error });
  }

  return {
    get all() {
      return [...byKey.values()];
    },

    hold(wanted) {
      const before = byKey.get(wanted.key);
      const holdings = new Holdings();
      // Kept until the new one is there: of an unchanged file both are the same decoded sound.
      const endBefore = holdings.own(() => before?.holdings.end());
      const prepared: PreparedCue = {
        ...wanted,
        state: before?.state ?? 'preparing',
        error: before?.error ?? '',
        holdings,
        settled: preparations
          .ready(wanted.sound, holdings, { timeoutMs: Number.POSITIVE_INFINITY })
          .then(
            () => change(prepared, 'ready'),
            (error) => change(prepared, 'failed', errorText(error)),
          )
          .then(endBefore),
      };
      byKey.set(wanted.key, prepared);
      if (!before) tell(prepared);
      return prepared;
    },

    drop({ key, holdings }) {
      byKey.delete(key);
      holdings.end();
    },
  };
}
