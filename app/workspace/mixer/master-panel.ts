import { formatMasterDb } from '../../morvane-core/sound/levels';
import { findElement } from '../../page/find-element';
import type { Needs } from '../services';
import { showLevel } from './meters/meter-scale';
import type { StereoGains } from './outputs/player-graphs';

/** The master meter, and the fader beside it. */
export interface MasterPanel {
  /** Linear levels. */
  showLevels(levels: StereoGains): void;
  showMasterLevel(): void;
  /** Shows the panel and its fader, or not, as the settings say. */
  updateMasterFaderVisibility(): void;
}

export function createMasterPanel(services: Needs<'settings' | 'show' | 'mixer'>): MasterPanel {
  const fader = findElement('masterVolumeFader', HTMLInputElement);
  const bars = { left: findElement('masterVuL'), right: findElement('masterVuR') };

  /** Who moves the fader changes the show. */
  function setMaster(db: number): void {
    services.mixer.master.setDb(db);
    services.show.edit({}, (write) => write.file({ saved: false }));
  }
  fader.addEventListener('input', () => setMaster(fader.valueAsNumber));
  fader.addEventListener('dblclick', () => setMaster(0));

  return {
    showLevels(levels) {
      showLevel(bars.left, levels.left);
      showLevel(bars.right, levels.right);
    },
    showMasterLevel() {
      const { db } = services.mixer.master;
      fader.valueAsNumber = db;
      findElement('masterVolumeReadout').textContent = formatMasterDb(db);
    },
    updateMasterFaderVisibility() {
      const { audio, interface: looks } = services.settings.document;
      findElement('masterVuPanel').hidden = !audio.monitoring.enableMasterVuMeter;
      findElement('masterVolumeControl').hidden = !looks.showMasterVolume;
    },
  };
}

/** For a page that has none. */
export const noMasterPanel: MasterPanel = {
  showLevels() {},
  showMasterLevel() {},
  updateMasterFaderVisibility() {},
};
