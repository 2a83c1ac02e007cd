import type { MidiInputMessage } from '../../../morvane-core/control/shortcuts';
import { midiStartRuleMatchesMessage } from '../../../morvane-core/control/start-rules';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { MidiProfile } from '../../../morvane-core/settings/profiles';
import type { Needs } from '../../services';
import { externalTriggerAllowed } from '../external-triggers';
import type { Listeners } from './listeners';
import { startCues } from './start-cues';

/** Returns what starts the cues that a press calls, heard through one of these profiles. */
export function createMidiStartRules(
  services: Needs<'settings' | 'show' | 'playback'>,
  listeners: Listeners,
): (message: MidiInputMessage, profiles: readonly DeepReadonly<MidiProfile>[]) => void {
  const listIdOf = (cue: Parameters<typeof services.show.homeOf>[0]) =>
    services.show.homeOf(cue)?.id ?? '';

  return (message, profiles) => {
    if (!externalTriggerAllowed(services, 'midi')) return;
    const { type, channel, number: note } = message;
    const calls = profiles.map(({ id }) => ({ midiProfileId: id, type, channel, note }));
    const cues = listeners
      .find(...calls)
      .filter(({ startRules = {} }) =>
        profiles.some((profile) => midiStartRuleMatchesMessage(startRules, message, profile)),
      );
    startCues(
      services,
      cues.sort((a, b) => listIdOf(a).localeCompare(listIdOf(b))),
      { triggerSource: 'called' },
    );
  };
}
