import { clampMasterDb, dbToLinear } from '../../morvane-core/levels';
import type { Needs } from '../services';

export interface MasterLevel {
  readonly db: number;
  readonly gain: number;
  /** Sets the master level and brings every running cue to it. */
  setDb(db: number): void;
  /** Calls whenever it was set. Returns the end of it. */
  onChange(listener: () => void): () => void;
}

export function createMasterLevel(services: Needs<'settings' | 'playback' | 'mixer'>): MasterLevel {
  const listeners = new Set<() => void>();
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
      for (const listener of listeners) listener();
    },
    onChange(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
