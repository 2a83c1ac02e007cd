import { dbToLinear, MAX_LINEAR_GAIN, normalizeDbValue } from '../../morvane-core/levels';
import { isRecord } from '../../morvane-core/settings/stored-values';
import type { Cue } from '../show-model';

/** Which outputs a cue's sound reaches. */

export const MIXER_OUTPUTS = 64;

/** How much of the source's left and right channel reaches each output, from the first on. */
export interface OutputGains {
  readonly left: readonly number[];
  readonly right: readonly number[];
}

export interface CueOutputRoute {
  readonly output: number;
  readonly name: string;
  /** "0" nothing, "1" the source's left or only channel, "2" its right one. */
  readonly leftSource: string;
  readonly rightSource: string;
  readonly gainDb: number;
}

/** One row an output. What the cue doesn't say is as in a new cue: left to 1, right to 2. */
export function normalizeCueMixerOutputRouting(cue: Cue, count = MIXER_OUTPUTS): CueOutputRoute[] {
  const stored = new Map<number, Record<string, unknown>>();
  // Shows may hold anything in here, and call it by older names.
  const rows: readonly unknown[] = cue.mixerOutputRouting ?? cue.mixer?.outputRoutes ?? [];
  for (const row of rows) {
    if (isRecord(row) && !stored.has(Number(row.output))) stored.set(Number(row.output), row);
  }
  return Array.from({ length: count }, (_, index) => {
    const output = index + 1;
    const row = stored.get(output) ?? {};
    return {
      output,
      name: String(row.name || `Out ${output}`),
      leftSource: String(row.leftSource ?? row.left ?? (output === 1 ? '1' : '0')),
      rightSource: String(row.rightSource ?? row.right ?? (output === 2 ? '2' : '0')),
      gainDb: normalizeDbValue(row.gainDb ?? row.db, 0),
    };
  });
}

/** Inner records of cues are replaced and never written into, so a table stays what it was. */
const known = new WeakMap<object, OutputGains>();
const NO_TABLE = {};

/** What the cue's table does to sound at full level. A fader that moves asks for it all the time. */
export function getOutputGains(cue: Cue): OutputGains {
  const table = cue.mixerOutputRouting ?? cue.mixer?.outputRoutes ?? NO_TABLE;
  let gains = known.get(table);
  if (!gains) {
    gains = outputGainsOf(normalizeCueMixerOutputRouting(cue));
    known.set(table, gains);
  }
  return gains;
}

function outputGainsOf(routes: readonly CueOutputRoute[]): OutputGains {
  const left: number[] = [];
  const right: number[] = [];
  for (const { output, leftSource, rightSource, gainDb } of routes) {
    const sources = [leftSource, rightSource].map(digitsOf);
    const times = (source: number) => sources.filter((one) => one === source).length;
    const gain = dbToLinear(gainDb);
    left[output - 1] = times(1) * gain;
    right[output - 1] = times(2) * gain;
  }
  return { left: withoutSilentEnd(left), right: withoutSilentEnd(right) };
}

/** The same at this level. */
export function atLevel({ left, right }: OutputGains, level: number): OutputGains {
  const scale = (gain: number) => Math.min(MAX_LINEAR_GAIN, gain * level);
  return { left: left.map(scale), right: right.map(scale) };
}

/**
 * The output whose trim each side of a stereo device goes by, where cues don't reach single outputs.
 * 0 is none.
 */
export function getCueOutputAssignment(cue: Cue): { left: number; right: number } {
  const { mixerAssignLeft, mixerAssignRight, routing } = cue;
  const assigned = routing?.assignments ?? {};
  const isMono =
    String(cue.sourceChannelMode || routing?.sourceChannelMode).toLowerCase() === 'mono' ||
    (cue.sourceChannelCount || routing?.sourceChannelCount) === 1;
  const left = outputOf(mixerAssignLeft ?? (isMono ? assigned.M : assigned.L), 1);
  return { left, right: isMono ? left : outputOf(mixerAssignRight ?? assigned.R, 2) };
}

/** The gain of one output for whatever reaches it; nothing does while no source is chosen. */
export function getOutputTrim(cue: Cue, output: number): number {
  const route = normalizeCueMixerOutputRouting(cue)[output - 1];
  const isFed = route && (digitsOf(route.leftSource) > 0 || digitsOf(route.rightSource) > 0);
  return isFed ? dbToLinear(route.gainDb) : 0;
}

/** As the operator has written it, or as a list that names one output or none. */
function outputOf(assigned: unknown, usual: number): number {
  if (assigned === undefined) return usual;
  if (Array.isArray(assigned))
    return assigned.length > 0 ? outputOf(String(assigned[0]), usual) : 0;
  return /\d/.test(String(assigned)) ? Math.min(MIXER_OUTPUTS, digitsOf(assigned)) : usual;
}

function digitsOf(text: unknown): number {
  return Number(String(text).replace(/\D/g, ''));
}

function withoutSilentEnd(gains: readonly number[]): readonly number[] {
  return gains.slice(0, gains.findLastIndex((gain) => gain > 0) + 1);
}
