/*
 * Connects the source's fader, its typed level, the two output assignments and the output count to
 * the show. Levels go through the mixer and assignments through an undoable edit, while the count
 * is kept in the shared outputs object. Nothing here redraws after a level or assignment edit; the
 * owner calls draw with the shown cue.
 */
import { render } from 'lit-html';
import { formatCueSourceMixerDb, readTypedDb } from '../../../morvane-core/sound/levels';
import { findElement } from '../../../page/find-element';
import { drawTitle } from '../../cue-title';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { getCueOutputAssignment } from '../levels/routes';
import { showLevel } from '../meters/meter-scale';
import { bindFader } from './fader';
import type { Outputs } from './outputs';
import { assignSource, readTypedChannel } from './strip-edit';

/** The level of the cue's source, the outputs that it is assigned to, and how many there are. */
export interface SourcePanel {
  draw(cue: Cue): void;
  /** Linear. */
  showLevel(level: number): void;
}

/** `drawSoon` draws the whole tab, when another number of outputs was entered. */
export function createSourcePanel(
  services: Needs<'show' | 'mixer' | 'editInProgress'>,
  outputs: Outputs,
  drawSoon: () => void,
): SourcePanel {
  const { show, mixer, editInProgress } = services;
  const input = (id: IdInHtml) => findElement(id, HTMLInputElement);
  const title = findElement('mixerCueTitle');
  // lit-html keeps what a container already holds and renders after it, so the title is emptied
  // once before the first render.
  title.replaceChildren();
  const meter = findElement('mixerSourceMeter');
  const fader = input('mixerSourceDb');

  const setLevel = (cue: Cue, db: number) => mixer.setCueSourceMixerDb(cue, db);
  bindFader(services, fader, {
    of: mixer.getEffectiveCueSourceMixerDb,
    store: (db, cue) => setLevel(cue, db),
  });
  const drawLevel = editInProgress.write(input('mixerSourceDbText'), {
    show: ([cue]) => (cue ? formatCueSourceMixerDb(mixer.getEffectiveCueSourceMixerDb(cue)) : ''),
    store(text, [cue]) {
      const db = readTypedDb(text);
      // What can't be read changes nothing: a loud cue could follow a quiet one.
      if (cue && db !== undefined) setLevel(cue, db);
    },
  });
  const bindAssignment = (side: 'Left' | 'Right', name: 'left' | 'right') =>
    editInProgress.write(input(`mixerAssign${side}`), {
      // With nothing assigned a stereo cue shows 1 and 2. A mono cue shows its left output on both
      // sides.
      show: ([cue]) => (cue ? String(getCueOutputAssignment(cue)[name]) : ''),
      store(text, [cue]) {
        const output = readTypedChannel(text);
        // Text that can't be read as a channel leaves the assignment alone and adds no undo step.
        if (!cue || output === undefined) return;
        const fields = assignSource(cue, side, output);
        show.edit({ undo: 'Output Assignment' }, (write) => write.cue(cue, fields));
      },
    });
  const drawLeft = bindAssignment('Left', 'left');
  const drawRight = bindAssignment('Right', 'right');
  const drawCount = editInProgress.write(input('mixerChannelCount'), {
    show: () => String(outputs.count),
    store(text) {
      // The count is held between 2 and 64, so 100 becomes 64, and unreadable text keeps the old
      // one. The whole tab is redrawn because the number of strips depends on it.
      outputs.setCount(text);
      drawSoon();
    },
  });

  return {
    draw(cue) {
      render(drawTitle(cue), title);
      // Setting the value from script fires no input event, so drawing never stores a level or
      // starts a gesture.
      fader.valueAsNumber = mixer.getEffectiveCueSourceMixerDb(cue);
      for (const draw of [drawLevel, drawLeft, drawRight, drawCount]) draw();
    },
    showLevel: (now) => showLevel(meter, now),
  };
}
