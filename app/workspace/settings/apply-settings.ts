import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { errorText } from '../../morvane-core/error-text';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { sanitize } from '../../morvane-core/settings/sanitize';
import { readProjectSettings } from '../../morvane-core/shows/project-profiles';
import type { Needs } from '../services';
import type { AppliedSettings } from './applied-settings';

export type ApplySettings = (settings: unknown, source: string) => void;

export type ApplyNeeds = Needs<
  | 'bridge'
  | 'log'
  | 'watchdogLog'
  | 'show'
  | 'transport'
  | 'mixer'
  | 'media'
  | 'control'
  | 'cueList'
  | 'inspector'
>;

/** Brings whole documents into force. One area that fails doesn't keep them from the others. */
export function createApplySettings(services: ApplyNeeds, applied: AppliedSettings): ApplySettings {
  async function bringTo(area: string, effect: () => unknown): Promise<void> {
    try {
      await effect();
    } catch (error) {
      services.log(`The new settings did not reach ${area}: ${errorText(error)}`);
    }
  }

  return (settings, source) => {
    const { document: before } = applied;
    // Brought into the form that the settings file has, so that documents from anywhere can be
    // compared.
    applied.document = sanitize(settings);
    const { document } = applied;
    const { transport, mixer, media, control, cueList, inspector } = services;
    const engineChanged = before.audio.engine !== document.audio.engine;
    noteEngine(services, document, before.audio.engine, source);

    if (engineChanged || source === 'startup') {
      bringTo('the sound engine', () =>
        transport.invalidateAudioRuntimeReady(`runtime-settings:${source}`),
      );
      bringTo('the diagnostics', () =>
        services.bridge.setAudioAuthoritySelectedEngine(document.audio.engine),
      );
    }
    // Another engine or device is opened before GO needs it.
    bringTo('the sound that comes next', () =>
      transport.scheduleNativeAudioPreparationCandidates('settings-applied'),
    );
    bringTo('the master meter', () => mixer.updateMasterFaderVisibility());
    bringTo('the timecode clock', () => control.configureControlTimecodeRuntime());
    bringTo('the MIDI inputs', () => control.setupShortcutMidiRuntime());
    bringTo('the caches', () => media.configureCaches());

    // Opening a show ends here as well, since its devices become those of the settings.
    if (source === 'settings-save') {
      services.log('Settings applied to Tavolen runtime');
      bringTo('the MIDI devices', () => control.tellMissingPads());
    }
    const isByOperator = source === 'settings-save' || source === 'advanced-restore-defaults';
    if (isByOperator && projectProfiles(before) !== projectProfiles(document)) {
      bringTo('the show', () => markUnsaved(services, source));
    }

    bringTo("the selected cue's routing", () => cueList.checkAgain());
    bringTo('the OSC cues', () => inspector.refreshNetworkStatusProfiles());
    control.emit('settings.runtime.applied', { source });
  };
}

function noteEngine(
  { watchdogLog }: ApplyNeeds,
  { audio }: DeepReadonly<SettingsDocument>,
  previousEngine: string,
  source: string,
): void {
  const output = audio.outputProfiles.find(({ isDefault }) => isDefault);
  watchdogLog('audio-engine-runtime-authority-applied', {
    source,
    previousEngine,
    requestedEngine: audio.engine,
    runtimeEngine: audio.engine,
    outputProfileId: output?.id ?? '',
    outputDeviceId: output?.systemDeviceId || output?.nativeDeviceId || '',
    outputDeviceName: output?.systemDevice || output?.name || '',
  });
}

/** What belongs to a show and is saved with it, as a text to compare. The master level moves all the time. */
function projectProfiles(document: DeepReadonly<SettingsDocument>): string {
  const { audio, ...others } = readProjectSettings(document);
  return JSON.stringify([{ ...audio, masterDb: 0 }, others]);
}

function markUnsaved({ show, control, log }: ApplyNeeds, source: string): void {
  show.edit({ undo: false }, (write) => write.file({ saved: false }));
  control.emit('project.dirty.settings', { source });
  log('Project marked unsaved due to Settings change');
}
