import { getDefaultAutomationOscMessage } from '../../../morvane-core/control/start-rules';
import type { Cue, CueFields } from '../cue/cue';
import type { CueList } from '../show';

/** One more than the highest number of the show. */
export function getNextCueNumber(lists: readonly Pick<CueList, 'cues'>[]): string {
  return getNextNumber(lists.flatMap(({ cues }) => cues.map(({ number }) => number)));
}

/** One more than the highest number in these texts; "2.5" counts as 2 and "A12" as 12. */
export function getNextNumber(texts: readonly string[]): string {
  let highest = 0n;
  for (const text of texts) {
    const number = BigInt(text.match(/\d+/)?.[0] ?? 0);
    if (number > highest) highest = number;
  }
  return String(highest + 1n);
}

/** Numbers for copies of these cues, from the next of the show on: "A3b" becomes "A12b". */
export function getNumbersOfCopies(
  cues: readonly Cue[],
  lists: readonly Pick<CueList, 'cues'>[],
): string[] {
  const first = BigInt(getNextCueNumber(lists));
  return cues.map(({ number }, at) => {
    const next = String(first + BigInt(at));
    return /\d/.test(number) ? number.replace(/\d+(?=\D*$)/, next) : next;
  });
}

/**
 * The fields that change when a cue gets another number. Its OSC address follows the number unless
 * the operator chose one: else the next cue with the old number would get the same address, and one
 * message would start both.
 */
export function withNumber({ startRules }: Cue, number: string): CueFields {
  if (!startRules?.oscAddressAuto) return { number };
  const oscAddress = getDefaultAutomationOscMessage(number);
  return { number, startRules: { ...startRules, oscAddress } };
}

/** The number of the cue that a control cue acts on; empty when it has no target. */
export function getTargetNumber({ actionCueId = '' }: Pick<Cue, 'actionCueId'>): string {
  const number = actionCueId.trim();
  return number === 'None' ? '' : number;
}

/** The cues by their numbers, as targets name them. Those without a number are left out. */
export function groupByNumber(
  cues: readonly Cue[],
  numberOf = ({ number }: Cue) => number,
): ReadonlyMap<string, readonly Cue[]> {
  const byNumber = new Map<string, Cue[]>();
  for (const cue of cues) {
    const number = numberOf(cue).trim();
    const same = byNumber.get(number);
    if (same) same.push(cue);
    else if (number !== '') byNumber.set(number, [cue]);
  }
  return byNumber;
}

/** The fields that change when a control cue gets another target. */
export function withTarget({ type }: Cue, actionCueId: string): CueFields {
  return { actionCueId, ...(type === 'Release' && { devampTarget: actionCueId || 'None' }) };
}

/**
 * The fields that give cues without a number that of their row. Where another cue of the show has that
 * number, they stay without: a Stop cue that names it would find two cues, and stop neither.
 */
export function numberByRow(
  rows: readonly Cue[],
  lists: readonly Pick<CueList, 'cues'>[],
): ReadonlyMap<Cue, CueFields> {
  const taken = new Set(lists.flatMap(({ cues }) => cues.map(({ number }) => number.trim())));
  const numbered = new Map<Cue, CueFields>();
  for (const [at, cue] of rows.entries()) {
    const number = String(at + 1);
    if (!cue.number && !taken.has(number)) numbered.set(cue, withNumber(cue, number));
  }
  return numbered;
}

/** What a new cue is called, counted among those of its type in its list. */
export function getDefaultCueName(type: string, cues: readonly Cue[]): string {
  if (type === 'Section') return 'SECTION';
  if (type === 'OSC') return 'OSC Cue';
  const same = cues.filter((cue) => cue.type === type);
  return `${type} Cue ${same.length + 1}`;
}
