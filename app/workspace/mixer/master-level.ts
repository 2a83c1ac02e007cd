import { clampMasterDb, dbToLinear } from '../../morvane-core/levels';
import type { Needs } from '../services';
import type { MasterPanel } from './master-panel';

export interface MasterLevel {
  readonly db: number;
  readonly gain: number;
  /** Sets the master level and brings every running cue to it. */
  setDb(db: number): void;
}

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
