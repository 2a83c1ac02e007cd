import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Engine } from '../engine';
import type { Run } from '../run/run';
import { createAttempts } from './attempt';
import { getActiveCueRenderOrder } from './card-order';
import { showNextCue } from './next-cue';
import { createPlaces, type Place } from './places';
import { createRefresh } from './refresh';
import { createRunningCard, type PageCard } from './running-card';
import { createTimecodeCard } from './timecode-card';

const REFRESH_MS = 50;
const WATCH_MS = 250;

/** Shows what runs and what comes next, as long as the page lives. */
export function showRunningCues(engine: Engine): void {
  const { show, clock, mixer, control, log } = engine.services;
  const list = findElement('activeCuesList');
  const nothing = document.createElement('p');
  nothing.textContent = 'No Active Cues';

  const cards = new Map<Run, PageCard & { kind: unknown }>();
  const places = createPlaces(clock);
  const refresh = createRefresh(engine, cards);
  const attempt = createAttempts();

  function findPlaces(): Place[] {
    return [...cards].map(([run, { element }]) => {
      const { top, bottom } = element.getBoundingClientRect();
      return { run, top, bottom };
    });
  }

  function draw(): void {
    const before = findPlaces();
    const runs = getActiveCueRenderOrder(engine.activeCues(), show.homeOf);
    for (const run of cards.keys()) if (!engine.isActiveCueStillRunning(run)) cards.delete(run);
    for (const run of runs) {
      const kind = control.getTimecode(run) ? createTimecodeCard : createRunningCard;
      if (cards.get(run)?.kind !== kind) {
        attempt(run, () => cards.set(run, { kind, ...kind(engine, run) }));
      }
    }
    const elements = runs.flatMap((run) => cards.get(run)?.element ?? []);
    arrange(list, elements.length > 0 ? elements : [nothing]);
    refresh();
    places.arrange(before, findPlaces());
  }

  /** A press on a card that has just come was aimed at the one that stood there before. */
  function refusePress(event: Event): void {
    const run = [...cards.keys()].find((one) => {
      return cards.get(one)?.element.contains(event.target as Node);
    });
    if (!run || !places.hasJustCome(run)) return;
    event.preventDefault();
    event.stopPropagation();
    const { number } = run.cue;
    if (event.type === 'pointerdown') log(`Cue ${number} has just moved there: press again`);
  }

  list.addEventListener('pointerdown', refusePress, { capture: true });
  list.addEventListener('mousedown', refusePress, { capture: true });
  const drawSoon = oncePerFrame(clock, draw);
  engine.onChange(drawSoon);
  show.onChange((changes) => changes.some(({ what }) => what === 'rows') && drawSoon());
  drawSoon();
  showNextCue(engine.services, findElement('v2NextCueLabel'));
  clock.every(REFRESH_MS, refresh);
  clock.every(WATCH_MS, () => mixer.runPlaybackStallWatchdog(WATCH_MS));
}

/** Moves only what stands elsewhere: the operator may be holding a card. */
function arrange(list: HTMLElement, elements: readonly HTMLElement[]): void {
  for (const element of [...list.children]) {
    if (!elements.includes(element as HTMLElement)) element.remove();
  }
  for (const [place, element] of elements.entries()) {
    const now = list.children[place];
    if (now !== element) list.insertBefore(element, now ?? null);
  }
}
