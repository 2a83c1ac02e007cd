import type { PageNeeds } from '../settings-page';
import type { FoundDevices } from './device-options';
import { reconcileAudioProfilesWithDevices } from './reconcile';

/** The machine's audio devices, as the main process knows them. */
export interface AudioDevices {
  readonly found: FoundDevices;
  /** ASIO drivers can show a panel of their own. */
  readonly hasControlPanel: boolean;
  /**
   * Looks the devices up again. Called while it is looking, it looks once more afterwards: the
   * answer on its way may be old.
   */
  scan(): Promise<void>;
}

/** Knows the devices of the selected engine from the first document on. */
export function createAudioDevices({
  bridge,
  copy,
  windowScope,
}: Pick<PageNeeds, 'bridge' | 'copy' | 'windowScope'>): AudioDevices {
  let found: FoundDevices = { kind: 'unknown' };
  let hasControlPanel = false;
  let scanning: Promise<void> | undefined;
  let isAskedAgain = false;

  async function findEndpoints(): Promise<FoundDevices> {
    const { playbackDevices, recordingDevices } = await bridge.getWasapiDevices();
    return { kind: 'endpoints', output: playbackDevices, input: recordingDevices };
  }

  async function findDrivers(): Promise<FoundDevices> {
    const drivers = await bridge.getAsioDrivers();
    hasControlPanel = (await bridge.getAsioStatus()).controlPanelAvailable === true;
    bridge.writeWatchdogLog({
      type: 'asio-settings-provider-isolation',
      backend: 'asio',
      reason: 'settings-audio-scan-asio-provider',
      skippedWasapiRefresh: true,
      skippedBrowserEnumeration: true,
      driverCount: drivers.length,
    });
    return { kind: 'drivers', drivers };
  }

  const isAsio = () => copy.document.audio.engine === 'asio';

  async function lookUntilCurrent(): Promise<void> {
    do {
      isAskedAgain = false;
      found = isAsio() ? await findDrivers() : await findEndpoints();
    } while (isAskedAgain);
    scanning = undefined;
    tellProfiles();
  }

  function tellProfiles(): void {
    copy.learn(({ audio }) => reconcileAudioProfilesWithDevices(audio, found));
  }

  function scan(): Promise<void> {
    if (scanning) isAskedAgain = true;
    else scanning = lookUntilCurrent();
    return scanning;
  }

  windowScope.own(bridge.onNativeAudioDeviceCatalogChanged(scan));
  windowScope.own(
    copy.onTakeOver(() => {
      // Another show may play through the other engine.
      const kind = isAsio() ? 'drivers' : 'endpoints';
      if (found.kind === kind) tellProfiles();
      else scan();
    }),
  );

  return {
    get found() {
      return found;
    },
    get hasControlPanel() {
      return hasControlPanel;
    },
    scan,
  };
}
