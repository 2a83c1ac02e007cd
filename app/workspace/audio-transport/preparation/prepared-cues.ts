import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { Holdings } from '../holdings';
import type { HybridPlan, WantedSounds } from './preparation-plan';
import type { Preparations } from './preparations';

/** The cues whose sound is ready ahead of GO, or on its way there. */
export interface PreparedCues {
  readonly all: readonly PreparedCue[];
  /** Has the cue's beginning ready as its file is now, or all of the file when it was ready before. */
  hold(wanted: CueToPrepare): PreparedCue;
  /** Has all of its file ready, in place of the beginning. Rejects with what is wrong. */
  complete(cue: CueToPrepare): Promise<void>;
  drop(cue: CueToPrepare): void;
}

export interface CueToPrepare extends WantedSounds {
  /** Cues that play the same share it. */
  key: string;
  cue: Cue;
  plan: HybridPlan;
}

export interface PreparedCue extends CueToPrepare {
  state: 'preparing' | 'ready' | 'failed';
  error: string;
  /** Not just the beginning is ready. */
  isWhole: boolean;
  /** Resolves when it is ready or has failed. */
  settled: Promise<void>;
}

type Part = keyof WantedSounds;

interface HeldCue extends PreparedCue {
  holdings: Holdings;
  /** Gives back what is ready of it. */
  giveBack: Record<Part, () => void>;
  completing: Promise<void> | null;
}

export function createPreparedCues(
  services: Needs<'control'>,
  preparations: Pick<Preparations, 'ready'>,
): PreparedCues {
  const byKey = new Map<string, HeldCue>();

  function change(held: HeldCue, state: PreparedCue['state'], error = ''): void {
    if (held.holdings.ended || (state === held.state && error === held.error)) return;
    Object.assign(held, { state, error });
    tell(held);
  }

  function tell({ cue, state, error }: PreparedCue): void {
    services.control.emitCue('audio.preparation.state', cue, { state, error });
  }

  /** What was ready before is kept until then: of an unchanged file both are the same sound. */
  async function ready(held: HeldCue, part: Part): Promise<void> {
    const sound = held[part];
    if (!sound) return;
    const holdings = new Holdings();
    const end = held.holdings.own(() => holdings.end());
    try {
      await preparations.ready(sound, holdings, { timeoutMs: Number.POSITIVE_INFINITY });
    } catch (error) {
      end();
      throw error;
    }
    held.giveBack[part]();
    held.giveBack[part] = end;
    held.isWhole ||= part === 'whole';
    if (held.isWhole) held.giveBack.beginning();
  }

  function add(wanted: CueToPrepare): HeldCue {
    const held: HeldCue = {
      ...wanted,
      state: 'preparing',
      error: '',
      isWhole: false,
      settled: Promise.resolve(),
      holdings: new Holdings(),
      giveBack: { beginning() {}, whole() {} },
      completing: null,
    };
    byKey.set(wanted.key, held);
    tell(held);
    return held;
  }

  return {
    get all() {
      return [...byKey.values()];
    },

    hold(wanted) {
      const held = byKey.get(wanted.key) ?? add(wanted);
      Object.assign(held, wanted);
      held.settled = ready(held, held.isWhole ? 'whole' : 'beginning').then(
        () => change(held, 'ready'),
        (error) => change(held, 'failed', errorText(error)),
      );
      return held;
    },

    async complete({ key }) {
      const held = byKey.get(key);
      if (!held || held.isWhole) return;
      held.completing ??= ready(held, 'whole').finally(() => {
        held.completing = null;
      });
      await held.completing;
    },

    drop({ key }) {
      byKey.get(key)?.holdings.end();
      byKey.delete(key);
    },
  };
}
