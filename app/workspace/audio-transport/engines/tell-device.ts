import type { Needs } from '../../services';

/**
 * Tells the operator when cues are heard on another device than before: the system may have made
 * one its default that the audience doesn't hear.
 */
export function createTellDevice(
  services: Needs<'bridge' | 'log'>,
): (deviceId: string) => Promise<void> {
  let last = '';
  return async (deviceId) => {
    const isOther = !['', deviceId].includes(last);
    last = deviceId;
    if (!isOther) return;
    const { playbackDevices } = await services.bridge.getWasapiDevices();
    const name = playbackDevices.find(({ id }) => id === deviceId)?.name;
    if (name) services.log(`Cues are heard on "${name}" now.`);
  };
}
