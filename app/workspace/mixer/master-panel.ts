import { formatMasterDb } from '../../morvane-core/sound/levels';
import { findElement } from '../../page/find-element';
import type { Needs } from '../services';
import { holdKnob } from './knob';
import { showLevel } from './meters/meter-scale';
import type { StereoGains } from './outputs/player-graphs';

/** The master meter, and the fader beside it. */
export interface MasterPanel {
  /** Linear levels. */
  showLevels(levels: StereoGains): void;
  showMasterLevel(): void;
  /**
   * Shows the meter and its fader, or not, as the settings say. A fader that isn't at 0 dB is always
   * in sight, or nobody would find out why the house hears nothing.
   */
  updateMasterFaderVisibility(): void;
}

export function createMasterPanel(services: Needs<'settings' | 'show' | 'mixer'>): MasterPanel {
  const fader = findElement('masterVolumeFader', HTMLInputElement);
  const panel = findElement('masterVuPanel');
  const bars = { left: findElement('masterVuL'), right: findElement('masterVuR') };

  /** Who moves the fader changes the show. */
  function setMaster(db: number): void {
    services.mixer.master.setDb(db);
    services.show.edit({ undo: false }, (write) => write.file({ saved: false }));
  }
  holdKnob(fader);
  fader.addEventListener('input', () => setMaster(fader.valueAsNumber));
  fader.addEventListener('dblclick', () => setMaster(0));
  fader.addEventListener('blur', showParts);

  function showParts(): void {
    const { audio, interface: looks } = services.settings.document;
    const hasMeter = audio.monitoring.enableMasterVuMeter;
    // Who moves the fader through 0 dB still holds it.
    const isMoved = services.mixer.master.db !== 0 || document.activeElement === fader;
    panel.classList.toggle('is-moved', isMoved);
    panel.hidden = !hasMeter && !isMoved;
    findElement('masterMeter').hidden = !hasMeter;
    findElement('masterVolumeControl').hidden = !isMoved && !(hasMeter && looks.showMasterVolume);
  }

  return {
    showLevels(levels) {
      showLevel(bars.left, levels.left);
      showLevel(bars.right, levels.right);
    },
    showMasterLevel() {
      const { db } = services.mixer.master;
      fader.valueAsNumber = db;
      findElement('masterVolumeReadout').textContent = formatMasterDb(db);
      showParts();
    },
    updateMasterFaderVisibility: showParts,
  };
}

/** For a page without a master panel. */
export const noMasterPanel: MasterPanel = {
  showLevels() {},
  showMasterLevel() {},
  updateMasterFaderVisibility() {},
};
