import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { refreshSource } from './source-level';

/** The fields of a cue whose change is heard at once. */
const HEARD = [
  'cueEditorGainEnvelope',
  'processorEffects',
  'mixerSourceDb',
  'mixerSourceOver',
  'mixerOutputRouting',
  'mixerAssignLeft',
  'mixerAssignRight',
] as const satisfies readonly (keyof Cue)[];

/** Running cues sound as the show has them now, whoever edits them, undo and redo too. */
export function followEdits({ show, playback, mixer }: Needs<'show' | 'playback' | 'mixer'>) {
  /** What each run has followed last. The next one begins with what the cue has by then. */
  const followed = new WeakMap<ActiveCue, unknown[]>();
  return show.onChange((changes) => {
    for (const change of changes) {
      if (change.what !== 'cue') continue;
      const { cue } = change;
      const active = playback.getActiveCue(cue);
      if (!active) continue;
      const now = HEARD.map((field) => cue[field]);
      const before = followed.get(active);
      followed.set(active, now);
      if (before && now.every((value, at) => value === before[at])) continue;
      mixer.followMedia(active);
      refreshSource(cue, { playback, mixer });
    }
  });
}
