import type { Cue, CueFields } from '../cue/cue';
import { isControlCue } from '../cue/cue-types';
import { getTargetNumber, groupByNumber, withTarget } from '../lists/numbering';
import type { Step } from './show-state';

/**
 * Which cue each control cue acted on when a number was changed last. As long as two cues have one
 * number, nothing else tells whose Fade it is. Never stored.
 */
const targets = new WeakMap<Cue, Cue>();

/**
 * What acts on a cue goes along when the step gives that another number. Answers the new targets,
 * but for those that the step has set itself.
 */
export function followNumbers({ lists, fields }: Step): ReadonlyMap<Cue, CueFields> {
  const followers = new Map<Cue, CueFields>();
  if (![...fields.values()].some((before) => 'number' in before)) return followers;

  const rows = [...lists.values()].flatMap((list) => list.rows);
  const before = (cue: Cue): Cue => (fields.has(cue) ? { ...cue, ...fields.get(cue) } : cue);
  const byNumber = groupByNumber(rows, (cue) => before(cue).number);
  for (const cue of rows.filter(isControlCue)) {
    const named = byNumber.get(getTargetNumber(before(cue))) ?? [];
    const target = named.length === 1 ? named[0] : named.find((one) => one === targets.get(cue));
    if (!target) continue;
    targets.set(cue, target);
    const isSet = 'actionCueId' in (fields.get(cue) ?? {});
    const number = getTargetNumber({ actionCueId: target.number });
    // A cue that loses its number takes nobody along.
    if (!isSet && number !== '' && number !== getTargetNumber(cue)) {
      followers.set(cue, withTarget(cue, number));
    }
  }
  return followers;
}
