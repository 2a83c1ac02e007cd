import { clampCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import type { Needs } from '../../services';
import { type Cue, isGroupCue, isMediaCue } from '../../show-model';
import type { SourceLevel } from '..';

export function createSourceLevel(
  services: Needs<'show' | 'playback' | 'mixer' | 'watchdogLog'>,
): SourceLevel {
  /** What Fade cues have made of levels. It never reaches a show file. */
  let overrides = new WeakMap<Cue, number>();

  function forget(cue: Cue, reason: string): void {
    if (!overrides.delete(cue)) return;
    const { id, number } = cue;
    services.watchdogLog('runtime-source-mixer-override-cleared', {
      reason,
      cueId: id,
      cueNumber: number,
    });
  }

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
        forget(cue, 'source-mixer-project-edit');
        services.show.edit({}, (write) =>
          write.cue(cue, { mixerSourceDb: level, mixer: { ...cue.mixer, sourceDb: level } }),
        );
      }
      refresh(cue);
    },

    clearRuntimeCueSourceMixerOverride(cue) {
      const forgetOnceEnded = () => {
        if (services.playback.getActiveCue(cue)) return;
        stopListening();
        forget(cue, 'cue-delete');
      };
      const stopListening = services.playback.onChange(forgetOnceEnded);
      forgetOnceEnded();
    },

    clearRuntimeCueOverrides(reason) {
      const cues = services.show.lists.flatMap((list) => list.cues);
      const count = cues.filter((cue) => overrides.has(cue)).length;
      overrides = new WeakMap();
      if (count > 0) services.watchdogLog('runtime-cue-overrides-cleared', { reason, count });
    },
  };
}
