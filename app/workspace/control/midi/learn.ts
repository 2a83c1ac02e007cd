import type { MidiMessage } from '../../../bridge/requests/midi';
import { resolveNativeMidiDeviceByIdOrName } from '../../../morvane-core/control/midi-device';
import { controlKeyOf, readControl } from '../../../morvane-core/control/read-control';
import type { MidiAssignment } from '../../../morvane-core/control/shortcuts';
import { midiProfiles } from '../../../morvane-core/settings/runtime-flags';
import type { Needs } from '../../services';
import type { MidiLearn } from '..';
import { listInputs } from './refresh';
import type { RuntimeNativeMidiAuthority } from './shared-inputs';

const CONSUMER = 'automation-midi-capture';
/**
 * A fader sends many messages on its way. Until it has rested so long, nobody else hears them: the
 * first one was learnt.
 */
const REST_MS = 250;

export function createMidiLearn(
  services: Needs<'bridge' | 'clock' | 'settings' | 'cueList'>,
  getInputs: () => RuntimeNativeMidiAuthority,
): MidiLearn & { takes(message: MidiMessage): boolean } {
  let learning: { deviceId: string; learn: (control: MidiAssignment) => void } | null = null;
  let moving: { control: string; at: number } | null = null;

  return {
    takes(message) {
      const heard = readControl(message);
      if (!heard) return false;
      const control = controlKeyOf(heard);
      const at = services.clock.now();
      const isMoving = moving?.control === control && at - moving.at < REST_MS;
      const isMeant = learning?.deviceId === heard.deviceId;
      if (!isMoving && !isMeant) return false;
      moving = { control, at };
      if (learning && isMeant) {
        const { learn } = learning;
        learning = null;
        const { deviceId, deviceName, type, channel, number } = heard;
        learn({ deviceId, deviceName, type, channel, number });
      }
      return true;
    },

    async learnMidi(profileId, learn, ended) {
      const { settings, cueList } = services;
      const profile = midiProfiles(settings.document.control.midi).find(
        ({ id }) => id === profileId,
      );
      const listed = await listInputs(services);
      cueList.refreshAutomationMidiProfiles(listed);
      const { inputId = '', inputName = '' } = profile ?? {};
      const device = resolveNativeMidiDeviceByIdOrName(listed, inputId, inputName);
      if (!device || ended.aborted) return false;

      const own = { deviceId: device.id, learn };
      learning = own;
      const listenTo = (ids: string[]) =>
        getInputs().configureRuntimeNativeMidiConsumer(CONSUMER, ids, () => {});
      ended.addEventListener('abort', () => {
        if (learning === own) learning = null;
        // The next learn may listen already, by the same name.
        if (!learning) listenTo([]);
      });
      return (await listenTo([device.id])).has(device.id);
    },
  };
}
