/*
 * Builds the shown name of an audio device, the hardware before the endpoint, preferring what the
 * device record tells to what its label reveals, and guessing the kind from words last.
 */
import type { AudioDevice } from '../../bridge/requests/audio-devices';
import { cleanAudioPhysicalDeviceName } from '../../morvane-core/sound/device-names';

/** "Desk → Speakers" for the endpoint "Speakers (Desk)". */
export function professionalAudioDeviceNameFromLabel(
  label: string,
  device: Pick<AudioDevice, 'professionalName' | 'endpointType' | 'endpointName' | 'deviceName'>,
): string {
  const raw = label.trim();
  if (device.professionalName.includes('→')) return device.professionalName.trim();
  // The inner group reaches to the last bracket: "Speakers (Studio(R) Sound)" gives "Speakers" and
  // "Studio(R) Sound".
  const [, outer = '', inner = ''] = raw.match(/^([^()]+?)\s*\((.+)\)$/) ?? [];
  const endpoint = (device.endpointType || device.endpointName).trim() || outer || kindOf(raw);
  const physical = (device.deviceName.trim() || inner || cleanAudioPhysicalDeviceName(raw))
    .replaceAll('(R)', '')
    .replace(/\s+/g, ' ')
    .trim();
  return physical ? `${physical} → ${endpoint}` : raw || endpoint;
}

function kindOf(name: string): string {
  // The first match wins, so "Headphone Mic" counts as headphones.
  if (/headphone/i.test(name)) return 'Headphones';
  if (/speaker|tv|hdmi|display/i.test(name)) return 'Speakers';
  return /mic/i.test(name) ? 'Microphone' : 'Endpoint';
}
