import type { ChildSpan, Cue } from '../../show-model';
import type { Engine } from '../engine';
import { getLengths } from '../run/lengths';
import { toCardSeconds } from '../run/place-in-run';
import type { Run } from '../run/run';
import type { Sought } from '../seek';

/** Which child plays at this second, and where in it; after all of them, the last at its end. */
export function resolvePlaylistTimelinePosition(
  timeline: readonly ChildSpan[],
  seconds: number,
): { child: Cue; at: number } | null {
  const span = timeline.find(({ start, length }) => seconds < start + length) ?? timeline.at(-1);
  return span ? { child: span.child, at: Math.min(seconds - span.start, span.length) } : null;
}

/** The group stands at this second of its round now. */
export function setGroupClock(engine: Engine, run: Run, seconds: number): void {
  engine.setMediaSeconds(run, seconds);
  const sinceGo = getLengths(run).delayIn + seconds;
  run.lifecycleStartTime = engine.timeOf(run) - sinceGo * 1000;
}

/** Brings a child to so many seconds after its start, and answers what media is to follow. */
export function seekChild(engine: Engine, child: Run, seconds: number): Sought[] {
  const { delayIn } = getLengths(child);
  const { group } = child;
  const at = group && seconds >= delayIn ? delayIn + group.skipRounds(seconds - delayIn) : seconds;
  return engine.goToSecond(child, toCardSeconds(child, at));
}
