import type { MidiInputMessage } from '../../../morvane-core/control/shortcuts';
import { midiStartRuleMatchesMessage } from '../../../morvane-core/control/start-rules';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { MidiProfile } from '../../../morvane-core/settings/profiles';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { externalTriggerAllowed } from '../external-triggers';
import type { Listeners } from './listeners';
import { startCues } from './start-cues';

type Profiles = readonly DeepReadonly<MidiProfile>[];

/** Returns what starts the cues that a press calls, heard through one of these profiles. */
export function createMidiStartRules(
  services: Needs<'settings' | 'show' | 'playback'>,
  listeners: Listeners,
): (message: MidiInputMessage, profiles: Profiles) => void {
  const listIdOf = (cue: Cue) => services.show.homeOf(cue)?.id ?? '';

  return (message, profiles) => {
    if (!externalTriggerAllowed(services, 'midi')) return;
    const cues = findCuesOfPress(listeners, message, profiles);
    startCues(
      services,
      cues.sort((a, b) => listIdOf(a).localeCompare(listIdOf(b))),
      { triggerSource: 'called' },
    );
  };
}

/** The cues that a press calls, heard through one of these profiles. */
export function findCuesOfPress(
  listeners: Listeners,
  press: Omit<MidiInputMessage, 'device'>,
  profiles: Profiles,
): Cue[] {
  const { type, channel, number: note } = press;
  const calls = profiles.map(({ id }) => ({ midiProfileId: id, type, channel, note }));
  return listeners
    .find(...calls)
    .filter(({ startRules = {} }) =>
      profiles.some((profile) => midiStartRuleMatchesMessage(startRules, press, profile)),
    );
}
