import { clampCueSourceMixerDb, dbToLinear } from '../../../morvane-core/sound/levels';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import { type Cue, isGroupCue, isMediaCue } from '../../show-model';
import type { SourceLevel } from '..';

const SILENCE_DB = -100;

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

  const storedDb = (cue: Cue) => clampCueSourceMixerDb(cue.mixerSourceDb);
  const effectiveDb = (cue: Cue) => overrides.get(cue) ?? storedDb(cue);

  /** How far Fade cues have moved this group and those that play it, as a linear gain. */
  function getGroupGain(group: ActiveCue | null): number {
    if (!group) return 1;
    const db = effectiveDb(group.cue);
    const moved = db - storedDb(group.cue);
    const isFadedOut = moved < 0 && db === SILENCE_DB;
    return (isFadedOut ? 0 : dbToLinear(moved)) * getGroupGain(group.parent);
  }

  /** Of a group, all that it plays. */
  function refresh(cue: Cue): void {
    for (const active of services.playback.activeCues()) {
      if (isPlayedBy(active, cue)) services.mixer.refresh(active);
    }
  }

  return {
    getEffectiveCueSourceMixerDb: effectiveDb,
    getSourceGain: ({ cue, parent }) => dbToLinear(effectiveDb(cue)) * getGroupGain(parent),

    setCueSourceMixerDb(cue, db, mode) {
      if (!isMediaCue(cue) && !isGroupCue(cue)) return;
      const level = clampCueSourceMixerDb(db, storedDb(cue));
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

function isPlayedBy({ cue, parent }: ActiveCue, player: Cue): boolean {
  return cue === player || (parent !== null && isPlayedBy(parent, player));
}
