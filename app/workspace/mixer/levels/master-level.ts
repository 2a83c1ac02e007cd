import { clampMasterDb, dbToLinear } from '../../../morvane-core/sound/levels';
import type { Needs } from '../../services';
import type { MasterLevel } from '..';
import type { MasterPanel } from '../master-panel';

export function createMasterLevel(
  services: Needs<'settings' | 'playback' | 'mixer'>,
  panel: MasterPanel,
): MasterLevel {
  let db = 0;
  return {
    get db() {
      return db;
    },
    get gain() {
      return dbToLinear(db);
    },
    setDb(next) {
      db = clampMasterDb(next);
      services.settings.set('audio.masterDb', db, 'master-fader');
      for (const active of services.playback.activeCues()) services.mixer.refresh(active);
      panel.showMasterLevel();
    },
  };
}
