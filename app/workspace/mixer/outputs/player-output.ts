import { errorText } from '../../../morvane-core/error-text';
import {
  assertNativeRouteLocked,
  getNativeWasapiDeviceResolution,
} from '../../../morvane-core/sound/output-endpoint';
import { findBrowserOutput } from '../../../page/browser-output';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { PlayerOutput } from '..';

/** The output that the cue started with. Rejects when it isn't there: no other one takes its place. */
export async function findPlayerOutput(
  { lockedAudioOutputDeviceId: output }: ActiveCue,
  { bridge, settings }: Needs<'bridge' | 'settings'>,
): Promise<PlayerOutput> {
  const { playbackDevices } = await bridge.getWasapiDevices();
  const { outputProfiles } = settings.document.audio;
  const resolution = getNativeWasapiDeviceResolution(output, outputProfiles, playbackDevices);
  assertNativeRouteLocked(resolution);
  const { profileName, resolvedNativeDeviceId } = resolution;
  try {
    const deviceId = await findBrowserOutput(resolvedNativeDeviceId, playbackDevices);
    return { deviceId, profileName };
  } catch (error) {
    throw cannotOpen(profileName, error);
  }
}

export function cannotOpen(profileName: string, why: unknown): Error {
  return new Error(`The output "${profileName}" could not be opened: ${errorText(why)}`);
}
