import { clampCueSourceMixerDb, formatCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { bindFader, bindTextEntry, type Editing } from '../entry';
import { getCueOutputAssignment } from '../levels/routes';
import { showLevel } from '../meters/meter-scale';
import type { Outputs } from './outputs';
import { assignSource } from './strip-edit';

/** The level of the cue's source, the outputs that it is assigned to, and how many there are. */
export interface SourcePanel {
  draw(cue: Cue): void;
  /** Linear. */
  showLevel(level: number): void;
}

export function createSourcePanel(
  services: Needs<'show' | 'mixer'> & Editing,
  outputs: Outputs,
): SourcePanel {
  const { show, mixer } = services;
  const input = (id: string) => findElement(id, HTMLInputElement);
  const meter = findElement('mixerSourceMeter');
  const fader = input('mixerSourceDb');

  const setLevel = (cue: Cue, db: number) => mixer.setCueSourceMixerDb(cue, db, 'project');
  bindFader(services, fader, (db, cue) => setLevel(cue, db));
  const level = bindTextEntry(services, input('mixerSourceDbText'), (text, cue) => {
    const db = clampCueSourceMixerDb(text, Number.NaN);
    // What can't be read changes nothing: a loud cue could follow a quiet one.
    if (!Number.isNaN(db)) setLevel(cue, db);
  });
  const bindAssignment = (side: 'Left' | 'Right') =>
    bindTextEntry(services, input(`mixerAssign${side}`), (text, cue) => {
      const digits = text.replace(/\D/g, '');
      show.edit({}, (write) => write.cue(cue, assignSource(cue, side, digits)));
    });
  const left = bindAssignment('Left');
  const right = bindAssignment('Right');
  const count = bindTextEntry(services, input('mixerChannelCount'), outputs.setCount);

  return {
    draw(cue) {
      const number = (cue.number || '--').padStart(2, '0');
      findElement('mixerCueTitle').textContent = `${number} - ${cue.name || 'Untitled Cue'}`;
      const db = mixer.getEffectiveCueSourceMixerDb(cue);
      fader.valueAsNumber = db;
      level.show(formatCueSourceMixerDb(db));
      const assigned = getCueOutputAssignment(cue);
      left.show(String(assigned.left));
      right.show(String(assigned.right));
      count.show(String(outputs.count));
    },
    showLevel: (now) => showLevel(meter, now),
  };
}
