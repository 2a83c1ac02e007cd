import { html, nothing } from 'lit-html';
import { AUDIO_ENGINE } from '../../morvane-core/settings/audio-profiles';
import { MOST_PROFILES } from '../../morvane-core/settings/profile-list';
import type { AudioEngine, AudioProfile } from '../../morvane-core/settings/profiles';
import {
  applyAsioDriverOptionToProfile,
  normalizeAllAudioProfilesForEngine,
} from '../audio/asio-binding';
import type { AsioDriverQuestions } from '../audio/asio-probe';
import {
  type AudioDeviceOption,
  deviceOptions,
  pickAudioDeviceOptionForNewProfile,
} from '../audio/device-options';
import type { AudioDevices } from '../audio/device-scan';
import { drawProfileCard } from '../audio/profile-card';
import {
  audioProfileDisplayName,
  listOf,
  newProfile,
  type Profile,
  type ProfileType,
} from '../audio/profiles';
import { choiceField } from '../fields';
import { freeId } from '../new-names';
import { drawProfileRows, type ProfileRow } from '../profile-rows';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';

const ABOUT_ENGINE: Partial<Record<AudioEngine, string>> = {
  'wasapi-shared': 'Native Windows audio playback.',
  asio: 'Professional ASIO driver playback for multichannel audio interfaces.',
};

export function createAudioPage(
  { clock, copy, setting, redraw }: Pick<PageNeeds, 'clock' | 'copy' | 'setting' | 'redraw'>,
  devices: AudioDevices,
  drivers: AsioDriverQuestions,
): SettingsPage {
  let shown: { type: ProfileType; id: string } = { type: 'output', id: 'default-output' };

  const audio = () => copy.document.audio;
  const profilesOf = (type: ProfileType): readonly Profile[] => audio()[listOf[type]];
  const shownProfile = () =>
    profilesOf(shown.type).find(({ id }) => id === shown.id) ?? profilesOf(shown.type)[0];

  function optionsFor(type: ProfileType, profile?: Profile): AudioDeviceOption[] {
    const { engine } = audio();
    return deviceOptions(type, profile, {
      engine,
      profiles: profilesOf(type),
      found: devices.found,
    });
  }

  function edit(type: ProfileType, id: string, change: (profile: AudioProfile) => void): void {
    copy.edit(({ audio }) => {
      const profile = audio[listOf[type]].find((one) => one.id === id);
      if (profile) change(profile);
    });
  }

  async function chooseEngine(engine: AudioEngine): Promise<void> {
    copy.edit(({ audio }) => {
      audio.engine = engine;
      normalizeAllAudioProfilesForEngine(audio);
    });
    await devices.scan();
    const profile = shownProfile();
    if (profile) await drivers.probe(profile, 'settings-audio-engine-selected');
  }

  function bind(type: ProfileType, profile: AudioProfile, option: AudioDeviceOption): void {
    if (audio().engine === 'asio') applyAsioDriverOptionToProfile(profile, type, option);
    else Object.assign(profile, option.binding);
  }

  function chooseDevice(type: ProfileType, { id }: Profile, option: AudioDeviceOption): void {
    edit(type, id, (profile) => bind(type, profile, option));
    const profile = profilesOf(type).find((one) => one.id === id);
    if (profile) drivers.probe(profile, 'settings-system-device-selected');
  }

  function add(type: ProfileType): void {
    const others = profilesOf(type);
    const profile = newProfile(type, freeId(type, others, clock.date()), others);
    const device = pickAudioDeviceOptionForNewProfile(optionsFor(type), others);
    if (device) bind(type, profile, device);
    shown = { type, id: profile.id };
    copy.edit(({ audio }) => audio[listOf[type]].push(profile));
  }

  function remove(type: ProfileType, id: string): void {
    copy.edit(({ audio }) => {
      const list = listOf[type];
      audio[list] = audio[list].filter((profile) => profile.id !== id);
    });
  }

  function drawList(type: ProfileType) {
    const profiles = profilesOf(type);
    const rows = profiles.map((profile, at): ProfileRow => {
      const { id, isDefault } = profile;
      return {
        id,
        name: audioProfileDisplayName(profile, type, at + 1),
        isShown: profile === shownProfile(),
        select() {
          shown = { type, id };
          redraw();
        },
        remove: isDefault ? undefined : () => remove(type, id),
      };
    });
    return html`<section>
      <div class="section-head">
        <h2>${type === 'output' ? 'Output Devices' : 'Input Devices'}</h2>
        <button
          type="button"
          ?disabled=${profiles.length >= MOST_PROFILES}
          @click=${() => add(type)}
        >+ Add</button>
      </div>
      ${drawProfileRows(rows)}
    </section>`;
  }

  function drawCard() {
    const { type } = shown;
    const profile = shownProfile();
    if (!profile) return nothing;
    return drawProfileCard({
      type,
      profile,
      engine: audio().engine,
      options: optionsFor(type, profile),
      devices,
      edit: (change) => edit(type, profile.id, change),
      chooseDevice: (option) => chooseDevice(type, profile, option),
      openControlPanel: () => drivers.openControlPanel(profile),
    });
  }

  return {
    title: 'Audio',
    topic: 'Devices',
    about: 'Reusable input and output device profiles for routing and mixer control.',
    draw() {
      const { engine } = audio();
      return html`<div class="stack">
        <section>
          <div class="section-head">
            <h2>Audio Engine</h2>
            <span class="badge">${AUDIO_ENGINE.choices.find(([one]) => one === engine)?.[1]}</span>
          </div>
          <div class="fields">
            ${choiceField<AudioEngine>({
              label: 'Playback Engine',
              value: engine,
              title: ABOUT_ENGINE[engine],
              choices: AUDIO_ENGINE.choices.filter(([engine]) => engine !== 'standard'),
              write: chooseEngine,
            })}
          </div>
        </section>
        <div class="list-and-card">
          <div class="stack">${drawList('output')}${drawList('input')}</div>
          ${drawCard()}
        </div>
        ${section(
          'Monitoring',
          setting('audio.monitoring.enableMasterVuMeter', 'Enable Master VU Meter'),
          setting('audio.monitoring.showClippingIndicator', 'Show Clipping Indicator'),
        )}
      </div>`;
    },
  };
}
