import { isDefaultOutput } from '../morvane-core/sound/audio-profiles';
import type { SoundDevice } from '../morvane-core/sound/sound-output';

export async function listDevices(): Promise<SoundDevice[]> {
  const all = await navigator.mediaDevices.enumerateDevices();
  return all.flatMap(({ deviceId: id, label, kind }) => {
    // What the system has chosen is also there by itself.
    if (kind === 'videoinput' || isDefaultOutput(id)) return [];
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
