import type { Clock } from '../../morvane-core/clock';

/** How long after a delivery further things are gathered. */
const REST_MS = 5;

/**
 * Returns a function that hands a thing on at once, and those that come right behind it together:
 * each delivery costs the page as much as many commands, and a Stop would wait behind them.
 */
export function createDelivery<Thing>(
  clock: Pick<Clock, 'after'>,
  deliver: (things: Thing[]) => void,
): (thing: Thing) => void {
  let waiting: Thing[] = [];
  let isResting = false;

  function deliverAll(): void {
    isResting = waiting.length > 0;
    if (!isResting) return;
    const things = waiting;
    waiting = [];
    clock.after(REST_MS, deliverAll);
    deliver(things);
  }

  return (thing) => {
    waiting.push(thing);
    if (!isResting) deliverAll();
  };
}
