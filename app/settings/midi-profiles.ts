import { html, nothing } from 'lit-html';
import type { MidiPort } from '../bridge/requests/midi';
import { resolveNativeMidiDeviceByIdOrName } from '../morvane-core/control/midi-device';
import type { DeepReadonly } from '../morvane-core/deep-readonly';
import { defaultMidiProfile } from '../morvane-core/settings/defaults';
import { MOST_PROFILES } from '../morvane-core/settings/profile-list';
import type { MidiProfile } from '../morvane-core/settings/profiles';
import { choiceField, textField } from './fields';
import { freeId, freeName } from './new-names';
import { drawProfileRows, type ProfileRow } from './profile-rows';
import { settingsOf } from './setting';
import type { PageNeeds, SettingsPage } from './settings-page';

type Profile = DeepReadonly<MidiProfile>;
type Way = 'input' | 'output';

/** How long a device that was plugged in takes to show at most. */
const LOOK_AGAIN_MS = 2500;

/** The list of MIDI devices with its editor. The edited profile is the one in use. */
export function createMidiProfiles({
  bridge,
  clock,
  copy,
  redraw,
}: Pick<PageNeeds, 'bridge' | 'clock' | 'copy' | 'redraw'>): Required<
  Pick<SettingsPage, 'draw' | 'show' | 'duplicate'>
> {
  let ports: Record<Way, readonly MidiPort[]> = { input: [], output: [] };

  const profiles = (): readonly Profile[] => copy.document.control.midi.profiles;
  const isFull = () => profiles().length >= MOST_PROFILES;
  const active = () =>
    profiles().find(({ id }) => id === copy.document.control.midi.activeProfileId) ?? profiles()[0];

  async function listPorts(): Promise<void> {
    const [input, output] = await Promise.all([bridge.midiListInputs(), bridge.midiListOutputs()]);
    ports = { input, output };
    redraw();
  }

  const portOf = (profile: Profile, way: Way) =>
    resolveNativeMidiDeviceByIdOrName(ports[way], profile[`${way}Id`], profile[`${way}Name`]);

  function isReady(profile: Profile): boolean {
    const isThere = (way: Way) => {
      const port = profile[`${way}Id`] ? portOf(profile, way) : undefined;
      return port !== undefined && port.connected !== false;
    };
    const { enabled, receive, send } = profile;
    return enabled && ((receive && isThere('input')) || (send && isThere('output')));
  }

  function edit(id: string, change: (profile: MidiProfile) => void): void {
    copy.edit(({ control }) => {
      const profile = control.midi.profiles.find((one) => one.id === id);
      if (profile) change(profile);
    });
  }

  function nameFor(text: string, id?: string): string {
    const others = profiles().filter((other) => other.id !== id);
    return freeName(text.trim() || 'MIDI', others, (name, number) => `${name} ${number}`);
  }

  function use(id: string): void {
    copy.edit(({ control }) => {
      control.midi.activeProfileId = id;
    });
  }

  function append(profile: Omit<MidiProfile, 'id' | 'isDefault'>): void {
    const id = freeId('midi', profiles(), clock.date());
    copy.edit(({ control }) => {
      control.midi.profiles.push({ ...profile, id, isDefault: false });
      control.midi.activeProfileId = id;
    });
  }

  function add(): void {
    const count = profiles().length;
    const name = freeName(`MIDI ${count + 1}`, profiles(), (_, number) => `MIDI ${count + number}`);
    append({ ...defaultMidiProfile(), name });
  }

  function duplicate(): void {
    const profile = active();
    if (profile && !isFull())
      append({ ...profile, name: nameFor(`${profile.name} Copy`), enabled: false });
  }

  /** Removes a profile. The one that takes its place in the list is in use from then on. */
  function remove(id: string): void {
    copy.edit(({ control }) => {
      const { midi } = control;
      const at = midi.profiles.findIndex((profile) => profile.id === id);
      midi.profiles.splice(at, 1);
      midi.activeProfileId = (midi.profiles[at] ?? midi.profiles.at(-1))?.id ?? '';
    });
  }

  function rowOf(profile: Profile): ProfileRow {
    const { id, name } = profile;
    return {
      id,
      name,
      isShown: profile === active(),
      state: isReady(profile) ? 'ready' : 'off',
      select: () => use(id),
      remove: profiles().length > 1 ? () => remove(id) : undefined,
      removeHint: `Delete ${name}`,
    };
  }

  function drawPortChoice(profile: Profile, way: Way, label: string) {
    const [savedId, savedName] = [profile[`${way}Id`], profile[`${way}Name`]];
    const port = savedId ? portOf(profile, way) : undefined;
    const isGone = savedId !== '' && !port;
    return choiceField({
      label,
      value: port?.id ?? savedId,
      choices: [
        ['', 'No device'],
        ...ports[way].map(
          ({ id, name, manufacturer }) =>
            [id, manufacturer ? `${name} — ${manufacturer}` : name] as const,
        ),
        ...(isGone ? [[savedId, `${savedName || savedId} (No device)`] as const] : []),
      ],
      write(id) {
        if (id === savedId && isGone) return;
        const name = ports[way].find((port) => port.id === id)?.name ?? 'None';
        edit(profile.id, (profile) => {
          profile[`${way}Id`] = id;
          profile[`${way}Name`] = name;
        });
      },
    });
  }

  function drawCard(profile: Profile) {
    const { id, name } = profile;
    const setting = settingsOf<MidiProfile>({
      read: () => profile,
      edit: (change) => edit(id, change),
    });
    return html`<div class="fields">
      ${textField({
        label: 'Name',
        isName: true,
        value: name,
        write: (text) =>
          edit(id, (profile) => {
            profile.name = nameFor(text, id);
          }),
      })}
      ${setting('enabled', 'Enabled')}
      ${drawPortChoice(profile, 'input', 'MIDI Input')}
      ${drawPortChoice(profile, 'output', 'MIDI Output')}
      ${setting('receive', 'Receive MIDI')}
      ${setting('send', 'Send MIDI')}
      <p class="live-status">
        <span>Status</span> - ${
          isReady(profile)
            ? html`<span class="badge badge-ready">Ready</span>`
            : html`<span class="badge badge-off">No device</span>`
        }
      </p>
    </div>`;
  }

  return {
    duplicate,

    show(shown) {
      listPorts();
      shown.own(clock.every(LOOK_AGAIN_MS, listPorts));
    },

    draw() {
      const profile = active();
      return html`<section class="whole-width">
        <h2>MIDI</h2>
        <div class="list-and-card">
          <div>
            <div class="section-head">
              <h3>Profiles</h3>
              <button
                type="button"
                title="Add MIDI profile"
                aria-label="Add MIDI profile"
                ?disabled=${isFull()}
                @click=${add}
              >+</button>
            </div>
            ${drawProfileRows(profiles().map(rowOf))}
          </div>
          ${profile ? drawCard(profile) : nothing}
        </div>
      </section>`;
    },
  };
}
