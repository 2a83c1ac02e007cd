import { clampCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import type { Needs } from '../../services';
import { type Cue, isGroupCue, isMediaCue } from '../../show-model';
import type { SourceLevel } from '..';

export function createSourceLevel(services: Needs<'show' | 'playback' | 'mixer'>): SourceLevel {
  /** What Fade cues have made of levels. It never reaches a show file. */
  let overrides = new WeakMap<Cue, number>();

  function refresh(cue: Cue): void {
    const active = services.playback.getActiveCue(cue);
    if (active) services.mixer.refresh(active);
  }

  return {
    getEffectiveCueSourceMixerDb: (cue) =>
      overrides.get(cue) ?? clampCueSourceMixerDb(cue.mixerSourceDb),

    setCueSourceMixerDb(cue, db, mode) {
      if (!isMediaCue(cue) && !isGroupCue(cue)) return;
      const level = clampCueSourceMixerDb(db, clampCueSourceMixerDb(cue.mixerSourceDb));
      if (mode === 'runtime') {
        overrides.set(cue, level);
      } else {
        overrides.delete(cue);
        services.show.edit({}, (write) =>
          write.cue(cue, { mixerSourceDb: level, mixer: { ...cue.mixer, sourceDb: level } }),
        );
      }
      refresh(cue);
    },

    clearRuntimeCueOverrides(cue) {
      if (!cue) {
        overrides = new WeakMap();
        return;
      }
      const forget = () => {
        if (services.playback.getActiveCue(cue)) return;
        stopListening();
        overrides.delete(cue);
      };
      const stopListening = services.playback.onChange(forget);
      forget();
    },
  };
}
