import type { AsioProbe } from '../../bridge/requests/asio';
import type { PageNeeds } from '../settings-page';
import { applyAsioProbeToMatchingProfiles, isAsioDevice } from './asio-binding';
import type { AudioDevices } from './device-scan';
import type { Profile } from './profiles';

/** Asks ASIO drivers about themselves. Only drivers that a profile has are asked. */
export interface AsioDriverQuestions {
  /** What the driver answers holds for all profiles that have it then, and for no others. */
  probe(profile: Profile, reason: string): Promise<void>;
  /** Shows the driver's own panel, and asks the driver again when that is closed. */
  openControlPanel(profile: Profile): Promise<void>;
}

export function createAsioDriverQuestions(
  { bridge, copy, windowScope }: Pick<PageNeeds, 'bridge' | 'copy' | 'windowScope'>,
  devices: AudioDevices,
): AsioDriverQuestions {
  const answers = new Map<string, AsioProbe>();

  /**
   * Puts the drivers' answers into the profiles. Has to be done again with each document that comes
   * from the main process, which knows nothing of them.
   */
  function tellProfilesAgain(): void {
    copy.learn(({ audio }) => {
      for (const [driver, probe] of answers) {
        applyAsioProbeToMatchingProfiles(audio, driver, probe, 'again');
      }
    });
  }

  windowScope.own(copy.onTakeOver(tellProfilesAgain));

  async function probe(profile: Profile, reason: string): Promise<void> {
    if (!isAsioDevice(profile)) return;
    const { systemDevice: name, clsid = '', driverIndex } = profile;
    const answer = await bridge.probeAsioDriver({ name, clsid, driverIndex, reason });
    answers.set(name, answer);
    copy.learn(({ audio }) => applyAsioProbeToMatchingProfiles(audio, name, answer));
    bridge.writeWatchdogLog({
      type: 'asio-selected-driver-probe',
      backend: 'asio',
      reason,
      driverName: name,
      ok: answer.ok === true,
      probe: answer,
    });
  }

  return {
    probe,

    async openControlPanel(profile) {
      const { systemDevice: name, systemDeviceId, clsid = '', driverIndex } = profile;
      const reason = 'settings-asio-configuration-button';
      const result = await bridge.openAsioControlPanel({
        name,
        systemDeviceId,
        clsid,
        driverIndex,
        reason,
      });
      bridge.writeWatchdogLog({
        type: 'asio-configuration-button-result',
        backend: 'asio',
        bridge: 'openAsioControlPanel',
        driverName: name,
        result,
      });
      await devices.scan();
      await probe(profile, 'settings-asio-configuration-closed');
    },
  };
}
