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
  /** Whether the beginning was asked for of the file that the show knows now. */
  isUpToDate(cue: CueToPrepare): boolean;
  /** Has all of its file ready, beside the beginning. Rejects with what is wrong. */
  complete(cue: CueToPrepare): Promise<void>;
  /** Gives back all but the beginning. */
  shorten(cue: CueToPrepare): void;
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
  /** What the show knew of the file when its beginning was asked for. */
  knownFile: string | null;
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
      knownFile: null,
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
      if (!held.isWhole) held.knownFile = describeFile(wanted);
      held.settled = ready(held, held.isWhole ? 'whole' : 'beginning').then(
        () => change(held, 'ready'),
        (error) => change(held, 'failed', errorText(error)),
      );
      return held;
    },

    isUpToDate: (cue) => byKey.get(cue.key)?.knownFile === describeFile(cue),

    async complete({ key }) {
      const held = byKey.get(key);
      if (!held || held.isWhole) return;
      held.completing ??= ready(held, 'whole').finally(() => {
        held.completing = null;
      });
      await held.completing;
    },

    shorten({ key }) {
      const held = byKey.get(key);
      if (!held) return;
      held.giveBack.whole();
      held.isWhole = false;
      // Only all of the file was asked for anew since.
      held.knownFile = null;
    },

    drop({ key }) {
      byKey.get(key)?.holdings.end();
      byKey.delete(key);
    },
  };
}

function describeFile({ cue }: CueToPrepare): string {
  return JSON.stringify(cue.mvmedia?.sourceIdentity ?? null);
}
