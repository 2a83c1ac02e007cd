/*
 * Draws the fades and outputs that new cues start with. The fades and the video output go through
 * `setting`, but the audio output has a field of its own, since its choices depend on which
 * devices were found. Everything is worked out from the settings copy and the scan result at each
 * draw, so the page keeps no state.
 */
import { html } from 'lit-html';
import { hasOwnDevice } from '../../morvane-core/sound/audio-profiles';
import { nameOfVideoOutput } from '../../morvane-core/video/video-routes';
import { deviceOptions, deviceState } from '../audio/device-options';
import type { AudioDevices } from '../audio/device-scan';
import { audioProfileDisplayName, type Profile } from '../audio/profiles';
import { choiceField } from '../fields';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';

const SECONDS = { unit: 'sec', step: 0.1 };

export function createCueDefaultsPage(
  { copy, setting }: Pick<PageNeeds, 'copy' | 'setting'>,
  devices: AudioDevices,
): SettingsPage {
  function drawAudioOutput() {
    const { engine, outputProfiles: profiles } = copy.document.audio;
    const surroundings = { engine, profiles, found: devices.found };
    const stateOf = (profile: Profile) =>
      deviceState(deviceOptions('output', profile, surroundings), profile);
    // 'default' is left out because it heads the choices below as the "Select Audio Output" entry.
    const offered = profiles.filter((profile) => profile.id !== 'default' && hasOwnDevice(profile));
    const isScanning = offered.some((profile) => stateOf(profile) === 'Scanning');
    const { audioOutput } = copy.document.cueDefaults.routing;
    // An id that is no longer offered shows as 'default'. Drawing leaves the stored id alone; it
    // changes only when the operator picks something.
    return choiceField({
      label: 'Audio Output',
      value: offered.some(({ id }) => id === audioOutput) ? audioOutput : 'default',
      choices: [
        ['default', isScanning ? 'Scanning native devices...' : 'Select Audio Output'],
        ...offered.map((profile, at) => {
          // Numbers count from one and over the offered profiles only: if the second of three is
          // filtered out, the third gets number 2.
          const name = audioProfileDisplayName(profile, 'output', at + 1);
          return [profile.id, stateOf(profile) === 'Ready' ? name : `${name} (Offline)`] as const;
        }),
      ],
      disabled: isScanning || offered.length === 0,
      write: (id) =>
        copy.edit(({ cueDefaults }) => {
          cueDefaults.routing.audioOutput = id;
        }),
    });
  }

  function videoOutputs() {
    const names = copy.document.video.outputProfiles.map(nameOfVideoOutput);
    // The name is both the stored value and the label. Without profiles, 'Main Output' remains as
    // the single choice.
    return (names.length > 0 ? names : ['Main Output']).map((name) => [name, name] as const);
  }

  return {
    title: 'Cue Defaults',
    topic: 'Fade / Routing',
    about: 'Default fade and routing values applied when new cues are created.',
    draw: () => html`<div class="columns">
      ${section(
        'Fade',
        setting('cueDefaults.fade.fadeIn', 'Default Fade In', SECONDS),
        setting('cueDefaults.fade.fadeOut', 'Default Fade Out', SECONDS),
        setting('cueDefaults.fade.stopFade', 'Default Stop Fade', SECONDS),
      )}
      ${section(
        'Routing',
        drawAudioOutput(),
        setting('cueDefaults.routing.videoOutput', 'Video Output', { choices: videoOutputs() }),
      )}
    </div>`,
  };
}
