import type { Cue } from './cue';
import { normalizeCueType } from './cue-types';
import type { CueList } from './show';

/** One more than the highest number of the show; "2.5" counts as 2 and "A12" as 12. */
export function getNextCueNumber(lists: readonly Pick<CueList, 'cues'>[]): string {
  let highest = 0n;
  for (const { cues } of lists) {
    for (const cue of cues) {
      const number = BigInt(cue.number.match(/\d+/)?.[0] ?? 0);
      if (number > highest) highest = number;
    }
  }
  return String(highest + 1n);
}

/** What a new cue is called, counted among those of its type in its list. */
export function getDefaultCueName(type: string, cues: readonly Cue[]): string {
  if (type === 'Section') return 'SECTION';
  if (type === 'OSC') return 'OSC Cue';
  const same = cues.filter((cue) => normalizeCueType(cue.type) === type);
  return `${type} Cue ${same.length + 1}`;
}
