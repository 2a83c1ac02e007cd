import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { Holdings } from '../holdings';
import type { MainDecoder } from './main-decoder';
import type { HybridPlan, WantedSounds } from './whole-or-pieces';

/** The cues whose sound is ready ahead of GO, or on its way there. */
export interface HeldCues {
  readonly all: readonly HeldCue[];
  /** Has the cue's beginning ready as its file is now, or all of the file when it was ready before. */
  hold(wanted: WantedCue): HeldCue;
  /** Whether the beginning was asked for of the file that the show knows now. */
  isUpToDate(cue: WantedCue): boolean;
  /** Has all of the cue's file ready, beside the beginning. Rejects with what is wrong. */
  complete(cue: WantedCue): Promise<void>;
  /** Gives back all but the beginning. */
  shorten(cue: WantedCue): void;
  drop(cue: WantedCue): void;
}

export interface WantedCue extends WantedSounds {
  /** The same for all cues that play the same sound. */
  key: string;
  cue: Cue;
  plan: HybridPlan;
}

export interface HeldCue extends WantedCue {
  state: 'preparing' | 'ready' | 'failed';
  error: string;
  /** All of the file is ready, not just the beginning. */
  isWhole: boolean;
  /** Resolves when the sound is ready or has failed. */
  settled: Promise<void>;
}

type Part = keyof WantedSounds;

interface Entry extends HeldCue {
  holdings: Holdings;
  /** Gives back the parts of the sound that are ready. */
  giveBack: Record<Part, () => void>;
  /** What the show knew of the file when its beginning was asked for. */
  knownFile: string | null;
  completing: Promise<void> | null;
}

export function createHeldCues(
  services: Needs<'control'>,
  decoder: Pick<MainDecoder, 'ready'>,
): HeldCues {
  const byKey = new Map<string, Entry>();

  function change(held: Entry, state: HeldCue['state'], error = ''): void {
    if (held.holdings.ended || (state === held.state && error === held.error)) return;
    Object.assign(held, { state, error });
    tell(held);
  }

  function tell({ cue, state, error }: HeldCue): void {
    services.control.emitCue('audio.preparation.state', cue, { state, error });
  }

  /**
   * Readies a part of the sound as its file is now. What was ready before is kept until then: of an
   * unchanged file both are the same sound.
   */
  async function ready(held: Entry, part: Part): Promise<void> {
    const sound = held[part];
    if (!sound) return;
    const holdings = new Holdings();
    const end = held.holdings.own(() => holdings.end());
    try {
      await decoder.ready(sound, holdings, { timeoutMs: Number.POSITIVE_INFINITY });
    } catch (error) {
      end();
      throw error;
    }
    held.giveBack[part]();
    held.giveBack[part] = end;
    held.isWhole ||= part === 'whole';
  }

  function add(wanted: WantedCue): Entry {
    const held: Entry = {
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
      // While all of the file was held, its beginning wasn't asked for anew.
      held.knownFile = null;
    },

    drop({ key }) {
      byKey.get(key)?.holdings.end();
      byKey.delete(key);
    },
  };
}

function describeFile({ cue }: WantedCue): string {
  return JSON.stringify(cue.mvmedia?.sourceIdentity ?? null);
}
