import { type Cue, isPlayableCue } from '../../show-model';
import type { Engine } from '../engine';
import type { GroupPlay, Run } from '../run/run';
import { type Order, playOneByOne } from './one-by-one';

/** Plays each child once a round, in an order that is drawn anew for each round. */
export function playRandom(engine: Engine, run: Run): GroupPlay {
  return playOneByOne(engine, run, createRandomOrder());
}

function createRandomOrder(): Order {
  let queue: readonly Cue[] = [];
  let last: Cue | null = null;
  return {
    stopsWhenReleased: true,
    begin(children) {
      queue = shuffleRandomGroup(children.filter(isPlayableCue), last);
    },
    next: (children) => queue.find((cue) => isPlayableCue(cue) && children.includes(cue)),
    take(child) {
      queue = queue.slice(queue.indexOf(child) + 1);
      last = child;
    },
  };
}

/** `avoidFirst` doesn't come first, unless it is alone. */
function shuffleRandomGroup<Child>(children: readonly Child[], avoidFirst: Child | null): Child[] {
  const shuffled: Child[] = [];
  for (const child of children) {
    const place = Math.floor(Math.random() * (shuffled.length + 1));
    shuffled.splice(place, 0, child);
  }
  const [first, ...others] = shuffled;
  if (first === undefined || others.length === 0 || first !== avoidFirst) return shuffled;
  return others.toSpliced(1 + Math.floor(Math.random() * others.length), 0, first);
}
