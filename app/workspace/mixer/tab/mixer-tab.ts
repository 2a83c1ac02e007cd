import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { normalizeCueMixerOutputRouting } from '../levels/routes';
import type { CueLevels } from '../meters/cue-meters';
import { createOutputs } from './outputs';
import { createSourcePanel } from './source-panel';
import { createStrips } from './strips';

/** Shows and changes where the shown cue is heard, and how loud. */
export interface MixerTab {
  /** The cue whose levels are in sight; null while the tab isn't. */
  shownCue(): Cue | null;
  drawSoon(): void;
  showLevels(levels: CueLevels): void;
}

export type TabNeeds = Needs<
  'clock' | 'show' | 'playback' | 'mixer' | 'inspector' | 'workspaceWindow' | 'editInProgress'
>;

export function createMixerTab(services: TabNeeds): MixerTab {
  const { show, inspector, workspaceWindow, editInProgress } = services;
  const outputs = createOutputs(services);
  const drawSoon = oncePerFrame(services.clock, draw);
  const strips = createStrips(services, findElement('mixerOutputGrid'), outputs);
  const panel = createSourcePanel(services, outputs, drawSoon);

  function shownCue(): Cue | null {
    // Show mode hides the panel.
    const isShown = inspector.shownTab() === 'levels' && workspaceWindow.canEditWorkspace();
    return isShown ? (editInProgress.cues[0] ?? null) : null;
  }

  function draw(): void {
    const cue = shownCue();
    if (!cue) return;
    panel.draw(cue);
    strips.draw(
      normalizeCueMixerOutputRouting(cue, outputs.count),
      cue.selectedMixerOutputNumber ?? 1,
    );
  }

  /** Another show was opened since names and number of outputs were read. */
  let isReplaced = true;
  show.onChange((changes) => {
    if (show.file.replacing) isReplaced = true;
    else if (isReplaced) {
      isReplaced = false;
      outputs.read();
      drawSoon();
    }
    const changed = changes.flatMap((change) => (change.what === 'cue' ? [change.cue] : []));
    if (changed.length === 0) return;
    outputs.follow(changed);
    drawSoon();
  });
  // A Fade cue may also have moved the level of a cue that doesn't run.
  services.playback.onChange(drawSoon);
  editInProgress.onChange(drawSoon);
  inspector.onTabShown(drawSoon);
  outputs.read();
  drawSoon();

  return {
    shownCue,
    drawSoon,
    showLevels(levels) {
      panel.showLevel(levels.source);
      strips.showLevels(levels.outputs);
    },
  };
}
