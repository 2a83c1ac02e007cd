import { html, nothing } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import type { NetworkAdapter, NetworkProfileStatus } from '../../bridge/requests/network';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { NetworkProfile } from '../../morvane-core/settings/profiles';
import { shownField, textField } from '../fields';
import { freeId, freeName } from '../new-names';
import { drawProfileRows, type ProfileRow } from '../profile-rows';
import { settingsOf } from '../setting';
import type { PageNeeds, SettingsPage } from '../settings-page';

type Profile = DeepReadonly<NetworkProfile>;
type Status = Pick<NetworkProfileStatus, 'message' | 'bindAddress'> & {
  state: NetworkProfileStatus['state'] | 'waiting';
};

const HIGHEST_PORT = 65535;
const DOTS = { listening: 'ready', waiting: 'wait', error: 'problem', disabled: 'off' } as const;

export function createNetworkPage({
  bridge,
  clock,
  copy,
  redraw,
}: Pick<PageNeeds, 'bridge' | 'clock' | 'copy' | 'redraw'>): SettingsPage {
  let selectedId = 'main-network';
  let renamedId: string | undefined;
  let adapters: readonly NetworkAdapter[] = [];
  let statuses: readonly NetworkProfileStatus[] = [];

  const profiles = (): readonly Profile[] => copy.document.network.profiles;
  const selected = () => profiles().find(({ id }) => id === selectedId) ?? profiles()[0];

  /** How the profiles run as they were last applied. */
  async function askForStatus(): Promise<void> {
    const [listed, status] = await Promise.all([
      bridge.listNetworkAdapters(),
      bridge.getNetworkStatus(),
    ]);
    if (listed.ok) adapters = listed.adapters;
    if (status.ok) statuses = status.profiles;
    redraw();
  }

  function statusOf({ id, enabled }: Profile): Status {
    const known = statuses.find(({ profileId }) => profileId === id);
    if (known) return known;
    return enabled
      ? { state: 'waiting', message: 'Waiting for Apply' }
      : { state: 'disabled', message: 'Disabled' };
  }

  function edit(id: string, change: (profile: NetworkProfile) => void): void {
    copy.edit(({ network }) => {
      const profile = network.profiles.find((one) => one.id === id);
      if (profile) change(profile);
    });
  }

  function nameFor(text: string, id?: string): string {
    const others = profiles().filter((other) => other.id !== id);
    return freeName(text.trim() || 'Network', others, (name, number) => `${name} (${number})`);
  }

  function rename(id: string, text: string): void {
    if (text.trim() === '') return;
    edit(id, (profile) => {
      profile.name = nameFor(text, id);
    });
  }

  /** Adds a profile, which is the one to be edited from now on. */
  function append(profile: Omit<NetworkProfile, 'id' | 'enabled' | 'isDefault'>): void {
    selectedId = freeId('network', profiles(), clock.date());
    const added = { ...profile, id: selectedId, enabled: false, isDefault: false };
    copy.edit(({ network }) => network.profiles.push(added));
  }

  function add(): void {
    const count = profiles().length;
    const taken = new Set(profiles().map(({ osc }) => osc.inputPort));
    let inputPort = 8000;
    while (taken.has(inputPort) && inputPort < HIGHEST_PORT) inputPort += 1;
    append({
      name: nameFor(`Network ${count + 1}`),
      adapterId: 'automatic',
      localIp: 'auto',
      osc: { receive: true, inputPort, send: false, outputHost: '127.0.0.1', outputPort: 9000 },
      discovery: { enabled: false },
      remoteAccess: { enabled: false, port: Math.min(8080 + count, HIGHEST_PORT) },
      allowedDevices: { mode: 'local-network', manualAllowList: [], trustedDeviceIds: [] },
    });
  }

  function duplicate(profile: Profile): void {
    const twin = structuredClone(profile) as NetworkProfile;
    twin.osc.inputPort = Math.min(twin.osc.inputPort + 1, HIGHEST_PORT);
    append({ ...twin, name: nameFor(`${profile.name} Copy`) });
  }

  function remove(id: string): void {
    copy.edit(({ network }) => {
      network.profiles = network.profiles.filter((profile) => profile.id !== id);
    });
    selectedId = profiles()[0]?.id ?? '';
  }

  function rowOf(profile: Profile): ProfileRow {
    const { id, name } = profile;
    return {
      id,
      name,
      isShown: profile === selected(),
      state: DOTS[statusOf(profile).state],
      select() {
        selectedId = id;
        redraw();
      },
      remove: profiles().length > 1 ? () => remove(id) : undefined,
      rename() {
        renamedId = id;
        redraw();
      },
      nameField: renamedId === id ? drawNameField(profile) : undefined,
    };
  }

  /** The name in the list, while it is being changed there. */
  function drawNameField({ id, name }: Profile) {
    const end = (text: string) => {
      if (renamedId !== id) return;
      renamedId = undefined;
      rename(id, text);
      redraw();
    };
    return html`<input
      type="text"
      aria-label="Profile Name"
      .value=${name}
      ${ref(selectWhole)}
      @blur=${({ currentTarget }: Event) => end((currentTarget as HTMLInputElement).value)}
      @keydown=${(event: KeyboardEvent) => {
        event.stopPropagation();
        if (event.key === 'Enter') end((event.currentTarget as HTMLInputElement).value);
        if (event.key === 'Escape') end('');
      }}
    />`;
  }

  function drawCard(profile: Profile) {
    const { id, name, localIp } = profile;
    const { mode, manualAllowList } = profile.allowedDevices;
    const { state, message, bindAddress } = statusOf(profile);
    const setting = settingsOf<NetworkProfile>({
      read: () => profile,
      edit: (change) => edit(id, change),
    });
    const port = { min: 1, max: HIGHEST_PORT };
    return html`<section class="fields">
      <div class="section-head">
        <h2>Network Configuration</h2>
        <button type="button" @click=${() => duplicate(profile)}>Duplicate</button>
      </div>
      ${textField({ label: 'Profile Name', value: name, write: (text) => rename(id, text) })}
      ${setting('enabled', 'Enabled')}
      ${setting('adapterId', 'Adapter', {
        choices: [
          ['automatic', 'Automatic'],
          ...adapters.map(({ id, name, address }) => [id, `${name} — ${address}`] as const),
        ],
      })}
      ${shownField(
        'Local IP',
        html`<span class="ip-address" data-i18n-ignore>${bindAddress || localIp || 'auto'}</span>`,
      )}
      <h3>OSC</h3>
      ${setting('osc.receive', 'Receive OSC')}
      ${setting('osc.inputPort', 'Input Port', port)}
      ${setting('osc.send', 'Send OSC')}
      ${setting('osc.outputHost', 'Output Host')}
      ${setting('osc.outputPort', 'Output Port', port)}
      <h3>Access</h3>
      ${setting('discovery.enabled', 'Device Discovery')}
      ${setting('remoteAccess.enabled', 'Remote Access')}
      ${setting('remoteAccess.port', 'Remote Port', port)}
      ${setting('allowedDevices.mode', 'Allowed Devices', {
        choices: [
          ['local-network', 'Local Network Only'],
          ['trusted', 'Trusted Devices'],
          ['manual', 'Manual Allow List'],
        ],
      })}
      ${
        mode === 'manual'
          ? textField({
              label: 'Allowed IPs',
              value: manualAllowList.join('\n'),
              rows: 3,
              write: (text) => allowAddresses(id, text),
            })
          : nothing
      }
      <p class="live-status">
        <span class="badge badge-${DOTS[state]}">${state.toUpperCase()}</span>
        <span data-i18n-ignore>${message || 'Waiting for Apply'}</span>
      </p>
    </section>`;
  }

  /** One address a line. */
  function allowAddresses(id: string, text: string): void {
    const lines = text.split(/\r?\n/).map((line) => line.trim());
    edit(id, ({ allowedDevices }) => {
      allowedDevices.manualAllowList = lines.filter((line) => line !== '');
    });
  }

  return {
    title: 'Network',
    topic: 'Profiles / OSC',
    about: 'Project network profiles, OSC control, discovery, and remote access.',

    show(shown) {
      askForStatus();
      shown.own(copy.onTakeOver(askForStatus));
    },

    draw() {
      const profile = selected();
      return html`<div class="list-and-card">
        <section>
          <div class="section-head">
            <h2>Network Profiles</h2>
            <button type="button" @click=${add}>+ Add</button>
          </div>
          ${drawProfileRows(profiles().map(rowOf))}
        </section>
        ${profile ? drawCard(profile) : nothing}
      </div>`;
    },
  };
}

/** The field gets the focus as soon as it stands in the page. */
function selectWhole(field: Element | undefined): void {
  if (!(field instanceof HTMLInputElement)) return;
  queueMicrotask(() => {
    field.focus();
    field.select();
  });
}
