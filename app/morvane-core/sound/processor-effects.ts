import type { VoiceEq } from '../../bridge/requests/voices';
import { isRecord, listOf, recordOf, sizeOf, textOf } from '../settings/stored-values';

/** The effects that a cue's sound passes, in order. One of them can be heard so far: the EQ. */
export interface ProcessorEffects {
  version: number;
  bypass: boolean;
  chain: ProcessorEffect[];
}

export interface ProcessorEffect {
  id: string;
  /** "parametricEq", or one that this version doesn't know and keeps. */
  type: string;
  enabled: boolean;
  params: Partial<ParametricEq>;
}

export interface EqEffect extends ProcessorEffect {
  params: ParametricEq;
}

/** `frequency`, `gainDb` and `q` are those of the third band, the one that sounds. */
export interface ParametricEq extends Omit<EqBand, 'enabled'> {
  hpf: { enabled: boolean; frequency: number };
  bands: EqBand[];
}

export interface EqBand {
  enabled: boolean;
  frequency: number;
  gainDb: number;
  q: number;
}

/** What is read of a cue; a show may hold anything there. */
interface WithEffects {
  readonly type: string;
  readonly processorEffects?: unknown;
}

const EQ = 'parametricEq';
/** The index of the band that sounds. */
export const SOUNDING_BAND = 2;
const BAND_FREQUENCIES = [100, 400, 1600, 6300];
const OFF: VoiceEq = { enabled: false, frequency: 1000, gainDb: 0, q: 1 };

export const clampEqFrequency = (value: unknown, fallback = 1000) =>
  sizeOf(value, fallback, 20, 20_000);
export const clampEqGain = (value: unknown) => sizeOf(value, 0, -18, 18);
export const clampEqQ = (value: unknown) => sizeOf(value, 1, 0.1, 12);
export const clampHpfFrequency = (value: unknown) => sizeOf(value, 80, 20, 500);

/** The effects of an Audio cue, with all that its show leaves out; null for other cues. */
export function normalizeCueProcessorEffects(cue: WithEffects): ProcessorEffects | null {
  if (cue.type !== 'Audio') return null;
  const { bypass, chain } = recordOf(cue.processorEffects);
  const effects = listOf(chain, Number.POSITIVE_INFINITY).filter(isRecord);
  return {
    version: 1,
    bypass: bypass === true,
    chain: effects.map((stored, at) => {
      const effect = {
        ...stored,
        id: textOf(stored.id, `fx_${at}`),
        type: textOf(stored.type).trim(),
        enabled: stored.enabled !== false,
        params: recordOf(stored.params),
      };
      return effect.type === EQ ? { ...effect, params: readEq(effect.params) } : effect;
    }),
  };
}

export function isEq(effect: ProcessorEffect): effect is EqEffect {
  return effect.type === EQ;
}

/** An EQ that changes nothing yet. */
export function createEq(id: string): EqEffect {
  return { id, type: EQ, enabled: true, params: readEq({}) };
}

/** The one band that is heard of a cue's EQ, on every engine. */
export function getCueProcessorNativePayload(cue: WithEffects): VoiceEq {
  const effects = normalizeCueProcessorEffects(cue);
  const eq = effects?.chain.find(isEq);
  if (!effects || !eq) return OFF;
  const { frequency, gainDb, q } = eq.params;
  return { enabled: eq.enabled && !effects.bypass, frequency, gainDb, q };
}

function readEq({ frequency, gainDb, q, hpf, bands }: Record<string, unknown>): ParametricEq {
  const sounding = {
    frequency: clampEqFrequency(frequency),
    gainDb: clampEqGain(gainDb),
    q: clampEqQ(q),
  };
  const stored = listOf(bands, BAND_FREQUENCIES.length).map(recordOf);
  const isWhole = stored.length === BAND_FREQUENCIES.length;
  const { enabled, frequency: cutoff } = recordOf(hpf);
  return {
    ...sounding,
    hpf: { enabled: enabled === true, frequency: clampHpfFrequency(cutoff) },
    bands: BAND_FREQUENCIES.map((usual, at) => {
      const band = isWhole ? stored[at] : undefined;
      // Older shows have one band alone.
      const isOld = !isWhole && at === SOUNDING_BAND && sounding.gainDb !== 0;
      if (isOld) return { enabled: true, ...sounding };
      return {
        enabled: band?.enabled !== false,
        frequency: clampEqFrequency(band?.frequency, usual),
        gainDb: clampEqGain(band?.gainDb),
        q: clampEqQ(band?.q),
      };
    }),
  };
}
