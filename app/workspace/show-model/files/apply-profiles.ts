import { errorText } from '../../../morvane-core/error-text';
import type { ProjectSettings } from '../../../morvane-core/shows/project-profiles';
import type { Needs } from '../../services';

export type ProfileNeeds = Needs<
  'bridge' | 'settings' | 'mixer' | 'transport' | 'watchdogLog' | 'log'
>;

/**
 * Has the workspace go by a show's devices and master level at once. Resolves when the settings
 * file has them, too, or can't take them. Never rejects.
 */
export async function applyProjectProfileSnapshot(
  { bridge, settings, mixer, transport, watchdogLog, log }: ProfileNeeds,
  { audio, video, network, control }: ProjectSettings,
  source: string,
): Promise<void> {
  try {
    const output = audio.outputProfiles.find(({ isDefault }) => isDefault);
    watchdogLog('audio-engine-project-profile-applied', {
      source,
      projectEngine: audio.engine,
      runtimeEngine: settings.document.audio.engine,
      outputProfileId: output?.id ?? '',
      outputDeviceId: output?.systemDeviceId ?? '',
    });
    transport.invalidateAudioRuntimeReady(`project-profile-snapshot:${source}`);
    mixer.master.setDb(audio.masterDb);
    const { document } = settings;
    settings.applyRuntimeSettings(
      {
        ...document,
        audio: { ...document.audio, ...audio },
        video: { ...document.video, ...video },
        network,
        control: { ...document.control, ...control },
      },
      source,
    );
    // The main process goes by them also when the file can't take them.
    const reply = await bridge.saveSettings({ audio, video, network, control });
    if (!reply.ok) throw new Error(reply.error);
  } catch (error) {
    log(`The devices of this show were not stored in the settings: ${errorText(error)}`);
  }
}
