import type { SoundDevice } from '../morvane-core/sound/sound-output';

/** The browser's names for what the system has chosen; each such device is also there by itself. */
const CHOSEN_BY_SYSTEM = ['default', 'communications'];

export async function listDevices(): Promise<SoundDevice[]> {
  const all = await navigator.mediaDevices.enumerateDevices();
  return all.flatMap(({ deviceId: id, label, kind }) => {
    if (kind === 'videoinput' || id === '' || CHOSEN_BY_SYSTEM.includes(id)) return [];
    const standard = all.find((other) => other.kind === kind && other.deviceId === 'default');
    // As "Default - Speakers", in the browser's language. On Linux no name follows.
    const [, standardLabel] = standard?.label.split(/ - (.*)/) ?? [];
    const isDefault = standardLabel === label;
    return { id, label, kind, isDefault, channels: kind === 'audiooutput' ? channelsOf(id) : 2 };
  });
}

const known = new Map<string, number>();

/**
 * How many channels a device has. Only an audio context knows that; it is closed before it plays
 * anything.
 */
function channelsOf(deviceId: string): number {
  let channels = known.get(deviceId);
  if (channels === undefined) {
    const context = new AudioContext({ sinkId: deviceId } as AudioContextOptions);
    channels = context.destination.maxChannelCount;
    context.close();
    known.set(deviceId, channels);
  }
  return channels;
}
