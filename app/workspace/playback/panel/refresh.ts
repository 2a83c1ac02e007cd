import { formatDuration } from '../../../morvane-core/time-text';
import type { Cue } from '../../show-model';
import type { Engine } from '../engine';
import type { Run } from '../run/run';
import { createAttempts } from './attempt';
import { getDelayInLeft } from './card-view';

/** The card of one run. */
export interface Card {
  /** Brings what moves all the time up to date. */
  refresh(): void;
}

/** Brings all that moves while cues run up to date, for a steady tick. Touches nothing else. */
export function createRefresh(engine: Engine, cards: ReadonlyMap<Run, Card>): () => void {
  const { services } = engine;
  const attempt = createAttempts();
  let counting: ReadonlySet<Cue> = new Set();

  /** Shows in the rows of waiting cues how long they still wait. */
  function countDelaysDown(): void {
    const now = new Set<Cue>();
    for (const run of engine.activeCues()) {
      const left = getDelayInLeft(run, engine.timeOf(run));
      if (left === null) continue;
      services.cueList.showDelayIn(run.cue, formatDuration(Math.ceil(left)));
      now.add(run.cue);
    }
    for (const cue of counting) if (!now.has(cue)) services.cueList.showDelayIn(cue, null);
    counting = now;
  }

  const showLevels = () => services.mixer.updateMasterVuFromRunningCues();
  const movePlayhead = () => services.media.updateSequencePlayheadFromRunningGroup();

  return () => {
    for (const card of cards.values()) attempt(card, card.refresh);
    for (const step of [countDelaysDown, showLevels, movePlayhead]) attempt(step, step);
  };
}
