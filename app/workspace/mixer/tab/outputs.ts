import { recordOf } from '../../../morvane-core/settings/stored-values';
import type { Needs } from '../../services';
import type { Cue, CueList } from '../../show-model';
import {
  getStoredRows,
  MIXER_OUTPUTS,
  normalizeCueMixerOutputRouting,
  outputOfRow,
} from '../levels/routes';
import { changeMixerOutput } from './strip-edit';

/** What the outputs are called, and how many there are: the same for all cues of a show. */
export interface Outputs {
  readonly count: number;
  nameOf(output: number): string;
  /** A text that is no number leaves the count as it was. */
  setCount(text: string): void;
  rename(output: number, name: string, selected: Cue | undefined): void;
  /** Takes names and count from the open show. */
  read(): void;
  /**
   * Calls outputs as these cues do by now, if their names were changed there: also when a name was
   * taken back.
   */
  follow(changed: readonly Cue[]): void;
}

const USUAL_COUNT = 12;
const LEAST_COUNT = 2;

export function createOutputs({ show }: Needs<'show'>): Outputs {
  let names: ReadonlyMap<number, string> = new Map();
  /** The table of each cue as it was looked at last. */
  let known = new WeakMap<Cue, readonly unknown[]>();
  let count = USUAL_COUNT;
  const nameOf = (output: number) => names.get(output) ?? usualName(output);

  return {
    get count() {
      return count;
    },
    nameOf,
    setCount(text) {
      const wanted = text.trim() === '' ? Number.NaN : Number(text);
      if (Number.isFinite(wanted)) {
        count = Math.min(MIXER_OUTPUTS, Math.max(LEAST_COUNT, Math.floor(wanted)));
      }
    },
    rename(output, typed, selected) {
      const name = toOneLine(typed);
      if (name === '' || name === nameOf(output)) return;
      show.edit({ undo: 'Output name' }, (write) => {
        for (const cue of show.lists.flatMap(({ cues }) => cues)) {
          if (cue !== selected && getStoredRows(cue).length === 0) continue;
          write.cue(cue, changeMixerOutput(cue, output, { name }, name));
        }
      });
    },
    follow(changed) {
      const renamed = changed.flatMap((cue) => {
        const [before, now] = [known.get(cue) ?? [], getStoredRows(cue)];
        known.set(cue, now);
        return before === now ? [] : findRenamed(before, now);
      });
      if (renamed.length === 0) return;
      const stored = readOutputNames(show.lists);
      const others = [...names].filter(([output]) => !renamed.includes(output));
      names = new Map([...others, ...[...stored].filter(([output]) => renamed.includes(output))]);
    },
    read() {
      names = readOutputNames(show.lists);
      known = new WeakMap();
      for (const cue of show.lists.flatMap(({ cues }) => cues)) known.set(cue, getStoredRows(cue));
      // A table may have a row for one output alone.
      const last = (cue: Cue) => Math.max(0, ...getStoredRows(cue).map(outputOfRow));
      const counts = show.lists.flatMap(({ cues }) => cues.map(last));
      count = Math.min(MIXER_OUTPUTS, Math.max(USUAL_COUNT, ...counts));
    },
  };
}

/** The first cue that gives an output another name than the usual one names it. */
export function readOutputNames(lists: readonly Pick<CueList, 'cues'>[]): Map<number, string> {
  const names = new Map<number, string>();
  for (const cue of lists.flatMap(({ cues }) => cues)) {
    if (getStoredRows(cue).length === 0) continue;
    for (const { output, name } of normalizeCueMixerOutputRouting(cue)) {
      const own = toOneLine(name);
      if (!names.has(output) && own !== '' && own !== usualName(output)) names.set(output, own);
    }
  }
  return names;
}

/** The outputs that have another name in one table than in the other. */
function findRenamed(before: readonly unknown[], now: readonly unknown[]): number[] {
  const namesIn = (rows: readonly unknown[]) =>
    new Map(rows.map((row) => [outputOfRow(row), recordOf(row).name]));
  const [old, own] = [namesIn(before), namesIn(now)];
  return [...new Set([...old.keys(), ...own.keys()])].filter(
    (output) => old.get(output) !== own.get(output),
  );
}

/** A name on one line, also when several were pasted. */
function toOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

function usualName(output: number): string {
  return `Out ${output}`;
}
