import type { DeepReadonly } from './deep-readonly';
import type { AudioProfile } from './settings/profiles';

/** What a cue's saved audio output or input means among these profiles. */
export type SavedAudioProfile =
  | { state: 'unassigned' }
  | { state: 'resolved'; profile: DeepReadonly<AudioProfile> }
  /** None has it, or several do. */
  | { state: 'missing'; reference: string };

export function resolveSavedAudioProfileReference(
  profiles: readonly DeepReadonly<AudioProfile>[],
  reference: unknown,
  _options: { migrateLegacyDefault?: true } = {},
): SavedAudioProfile {
  const raw = String(reference ?? '').trim();
  if (raw === '' || raw === 'default') return { state: 'unassigned' };
  const profile = profiles.find(({ id }) => id === raw);
  return profile ? { state: 'resolved', profile } : { state: 'missing', reference: raw };
}
