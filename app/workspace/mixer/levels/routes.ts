import { isRecord, recordOf } from '../../../morvane-core/settings/stored-values';
import { dbToLinear, MAX_LINEAR_GAIN } from '../../../morvane-core/sound/levels';
import { type Cue, type MixerOutputRoute, readMixerOutputRoute } from '../../show-model';

/** Which outputs a cue's sound reaches. */

export const MIXER_OUTPUTS = 64;

/** How much of the source's left and right channel reaches each output, from the first on. */
export interface OutputGains {
  readonly left: readonly number[];
  readonly right: readonly number[];
}

const NO_ROWS: readonly unknown[] = [];

/** The rows of a cue's own table; none when it has none yet. Shows may hold anything in there. */
export function getStoredRows({ mixerOutputRouting, mixer }: Cue): readonly unknown[] {
  return [mixerOutputRouting, mixer?.outputRoutes].find(Array.isArray) ?? NO_ROWS;
}

/** The output that a stored row is for; 0 for what is no row. */
export function outputOfRow(row: unknown): number {
  return (isRecord(row) && Number(row.output)) || 0;
}

/** One row an output. What the cue doesn't say is as in a new cue: left to 1, right to 2. */
export function normalizeCueMixerOutputRouting(
  cue: Cue,
  count = MIXER_OUTPUTS,
): MixerOutputRoute[] {
  const stored = new Map<number, unknown>();
  for (const row of getStoredRows(cue)) {
    const output = outputOfRow(row);
    if (!stored.has(output)) stored.set(output, row);
  }
  return Array.from({ length: count }, (_, index) => readRoute(index + 1, stored.get(index + 1)));
}

/** The cue's row for one output, as `normalizeCueMixerOutputRouting` has it. */
export function getOutputRoute(cue: Cue, output: number): MixerOutputRoute {
  const own = getStoredRows(cue).find((row) => outputOfRow(row) === output);
  return readRoute(output, own);
}

function readRoute(output: number, stored: unknown): MixerOutputRoute {
  const usual = { left: output === 1 ? '1' : '0', right: output === 2 ? '2' : '0' };
  return readMixerOutputRoute(recordOf(stored), output, usual);
}

/** What a cue's output table does to sound at full level. */
interface OutputTable {
  gains: OutputGains;
  /** The trim of each output, as `getRouteTrim` has it. */
  trims: readonly number[];
}

/** Inner records of cues are replaced and never written into, so a table stays what it was. */
const tables = new WeakMap<readonly unknown[], OutputTable>();

/** Reads a cue's table once, since fades and faders ask for it all the time. */
function tableOf(cue: Cue): OutputTable {
  const stored = getStoredRows(cue);
  let table = tables.get(stored);
  if (!table) {
    table = readTable(normalizeCueMixerOutputRouting(cue));
    tables.set(stored, table);
  }
  return table;
}

function readTable(routes: readonly MixerOutputRoute[]): OutputTable {
  const outputs = routes.map((route) => {
    const trim = getRouteTrim(route);
    const sources = [route.leftSource, route.rightSource].map(digitsOf);
    const gainOf = (source: number) => sources.filter((one) => one === source).length * trim;
    return { left: gainOf(1), right: gainOf(2), trim };
  });
  return {
    gains: {
      left: withoutSilentEnd(outputs.map(({ left }) => left)),
      right: withoutSilentEnd(outputs.map(({ right }) => right)),
    },
    trims: outputs.map(({ trim }) => trim),
  };
}

/** The gain of an output for whatever reaches it; 0 while no source is chosen. */
export function getRouteTrim({ leftSource, rightSource, gainDb }: MixerOutputRoute): number {
  return digitsOf(leftSource) > 0 || digitsOf(rightSource) > 0 ? dbToLinear(gainDb) : 0;
}

export const getOutputGains = (cue: Cue): OutputGains => tableOf(cue).gains;

/** The last output that hears anything of the cue; 0 is none. */
export function getLastOutput(cue: Cue): number {
  const { left, right } = getOutputGains(cue);
  return Math.max(left.length, right.length);
}

/** The trim of one of the cue's outputs, as `getRouteTrim` has it. */
export const getOutputTrim = (cue: Cue, output: number): number =>
  tableOf(cue).trims[output - 1] ?? 0;

/** The gains of a table, at another level of the cue. */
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
  const isMono = isMonoSource(cue);
  const left = outputOf(mixerAssignLeft ?? (isMono ? assigned.M : assigned.L), 1);
  return { left, right: isMono ? left : outputOf(mixerAssignRight ?? assigned.R, 2) };
}

export function isMonoSource({ sourceChannelMode, sourceChannelCount, routing }: Cue): boolean {
  return (
    String(sourceChannelMode || routing?.sourceChannelMode).toLowerCase() === 'mono' ||
    (sourceChannelCount || routing?.sourceChannelCount) === 1
  );
}

/** Reads an assignment: a text of the operator, or a list that names one output or none. */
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
