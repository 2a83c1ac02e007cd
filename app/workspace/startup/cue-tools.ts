import { findElement } from '../../page/find-element';
import type { Needs } from '../services';
import type { CueType } from '../show-model';

/** The buttons that add cues; the last five stand in the menu of control cues. */
const TOOLS: Record<string, CueType> = {
  createGroupBtn: 'Group',
  addAudioBtn: 'Audio',
  addVideoBtn: 'Video',
  addSectionBtn: 'Section',
  addHoldBtn: 'Hold',
  addNetworkBtn: 'OSC',
  addMidiBtn: 'MIDI',
  addTimecodeBtn: 'Timecode',
  addPlayBtn: 'Play',
  addPauseBtn: 'Pause',
  addStopBtn: 'Stop',
  addFadeBtn: 'Fade',
  addDevampBtn: 'Release',
};

export function bindCueTools({ show, cueList }: Needs<'show' | 'cueList'>): void {
  for (const [id, type] of Object.entries(TOOLS)) {
    findElement(id).addEventListener('click', () => {
      if (cueList.canEditWorkspace()) show.addCue(type);
    });
  }
}
