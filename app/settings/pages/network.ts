/*
 * Lists the project's network profiles beside a card for the selected one, and lets the operator
 * add, duplicate, rename and remove them. Profiles are read from the settings copy and changed
 * only through `copy.edit`, while adapters and running states come from the bridge and are fetched
 * again every second. Rows and card are tied together by `selectedId`, and `renamedId` marks the
 * row whose name is being typed. New profiles, blank or duplicated, pass through `append`, which
 * gives them an id and selects them.
 */
import { html, nothing } from 'lit-html';
import type { NetworkAdapter, NetworkProfileStatus } from '../../bridge/requests/network';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { defaultNetworkProfile } from '../../morvane-core/settings/defaults';
import { HIGHEST_PORT } from '../../morvane-core/settings/network-profiles';
import { MOST_PROFILES } from '../../morvane-core/settings/profile-list';
import type { NetworkProfile } from '../../morvane-core/settings/profiles';
import { nameField } from '../../page/name-field';
import { drawNetworkCard, type NetworkStatus, SIGNALS } from '../network-card';
import { freeId, freeName } from '../new-names';
import { drawProfileRows, type ProfileRow } from '../profile-rows';
import type { PageNeeds, SettingsPage } from '../settings-page';

type Profile = DeepReadonly<NetworkProfile>;

/** Cables are plugged in and other programs end while the page is open. */
const LOOK_AGAIN_MS = 1000;

export function createNetworkPage({
  bridge,
  clock,
  copy,
  onApplied,
  redraw,
}: Pick<PageNeeds, 'bridge' | 'clock' | 'copy' | 'onApplied' | 'redraw'>): SettingsPage {
  // May name a profile that doesn't exist; `selected` then falls back to the first one.
  let selectedId = 'main-network';
  let renamedId: string | undefined;
  let adapters: readonly NetworkAdapter[] = [];
  let statuses: readonly NetworkProfileStatus[] = [];

  // A function and not a stored array, because `remove` puts a new array into the document and a
  // kept one would go stale.
  const profiles = (): readonly Profile[] => copy.document.network.profiles;
  const isFull = () => profiles().length >= MOST_PROFILES;
  const selected = () => profiles().find(({ id }) => id === selectedId) ?? profiles()[0];

  /** How the profiles run now. */
  async function askForStatus(): Promise<void> {
    const [listed, status] = await Promise.all([
      bridge.listNetworkAdapters(),
      bridge.getNetworkStatus(),
    ]);
    // The two replies are judged separately: if one fails, its last known values stay while the
    // other is still updated.
    if (listed.ok) adapters = listed.adapters;
    if (status.ok) statuses = status.profiles;
    redraw();
  }

  function statusOf({ id, enabled }: Profile): NetworkStatus {
    // A reported status wins over the profile's own switch. Without one, an enabled profile is
    // waiting for Apply, and a freshly added one, which starts switched off, reads "Disabled".
    const known = statuses.find(({ profileId }) => profileId === id);
    if (known) return known;
    return enabled
      ? { state: 'waiting', message: 'Waiting for Apply' }
      : { state: 'disabled', message: 'Disabled' };
  }

  function edit(id: string, change: (profile: NetworkProfile) => void): void {
    copy.edit(({ network }) => {
      // Looked up again by id inside the edit, because the profiles handed out for drawing are
      // read-only. An id that is gone changes nothing.
      const profile = network.profiles.find((one) => one.id === id);
      if (profile) change(profile);
    });
  }

  function nameFor(text: string, id?: string): string {
    // The profile's own name is taken out when an id is given; otherwise, storing an unchanged
    // name would count as a clash with itself.
    const others = profiles().filter((other) => other.id !== id);
    return freeName(text.trim() || 'Network', others, (name, number) => `${name} (${number})`);
  }

  function rename(id: string, text: string): void {
    // An emptied field keeps the old name, so the 'Network' fallback in `nameFor` isn't reached
    // from here.
    if (text.trim() === '') return;
    edit(id, (profile) => {
      profile.name = nameFor(text, id);
    });
  }

  /** Adds a profile, which is the one to be edited from now on. */
  function append(profile: Omit<NetworkProfile, 'id' | 'enabled' | 'isDefault'>): void {
    // The id is chosen against the profiles as they are before the push.
    selectedId = freeId('network', profiles(), clock.date());
    const added = { ...profile, id: selectedId, enabled: false, isDefault: false };
    copy.edit(({ network }) => network.profiles.push(added));
  }

  function add(): void {
    const count = profiles().length;
    const usual = defaultNetworkProfile();
    const taken = new Set(profiles().map(({ osc }) => osc.inputPort));
    let { inputPort } = usual.osc;
    // Counts up from the usual port to the first that no profile listens on: with the usual port
    // and the next one taken, it ends two higher. It goes no further than HIGHEST_PORT.
    while (taken.has(inputPort) && inputPort < HIGHEST_PORT) inputPort += 1;
    // The name and the remote port follow from the number of profiles: with two present, the third
    // is called "Network 3" and gets port 8082.
    append({
      ...usual,
      name: nameFor(`Network ${count + 1}`),
      osc: { ...usual.osc, inputPort },
      remoteAccess: { ...usual.remoteAccess, port: Math.min(8080 + count, HIGHEST_PORT) },
    });
  }

  function duplicate(profile: Profile): void {
    // A deep copy is needed because the port inside `osc` is changed next, and a shallow copy
    // would share that object with the original. The id, `enabled` and `isDefault` that come along
    // are overwritten in `append`.
    const twin = structuredClone(profile) as NetworkProfile;
    twin.osc.inputPort = Math.min(twin.osc.inputPort + 1, HIGHEST_PORT);
    append({ ...twin, name: nameFor(`${profile.name} Copy`) });
  }

  function remove(id: string): void {
    copy.edit(({ network }) => {
      network.profiles = network.profiles.filter((profile) => profile.id !== id);
    });
    // Read after the edit, so this is the first of the remaining profiles.
    selectedId = profiles()[0]?.id ?? '';
  }

  function rowOf(profile: Profile): ProfileRow {
    const { id, name } = profile;
    return {
      id,
      name,
      isShown: profile === selected(),
      state: SIGNALS[statusOf(profile).state],
      select() {
        selectedId = id;
        redraw();
      },
      remove: profiles().length > 1 ? () => remove(id) : undefined,
      // Only marks the row. The redraw then gives it a name field, whose `end` clears the mark
      // again.
      rename() {
        renamedId = id;
        redraw();
      },
      nameField:
        renamedId === id
          ? nameField({
              name,
              label: 'Profile Name',
              store: (text) => rename(id, text),
              end() {
                renamedId = undefined;
                redraw();
              },
            })
          : undefined,
    };
  }

  return {
    title: 'Network',
    topic: 'Profiles / OSC',
    about: 'Project network profiles, OSC control, discovery, and remote access.',

    // Asks at once, after the copy is taken over, after settings are applied, and on a timer. Each
    // registration is handed to `shown`, so that it lasts no longer than the page is on show.
    show(shown) {
      askForStatus();
      shown.own(copy.onTakeOver(askForStatus));
      shown.own(onApplied(askForStatus));
      shown.own(clock.every(LOOK_AGAIN_MS, askForStatus));
    },

    draw() {
      const profile = selected();
      return html`<div class="list-and-card">
        <section>
          <div class="section-head">
            <h2>Network Profiles</h2>
            <button type="button" ?disabled=${isFull()} @click=${add}>+ Add</button>
          </div>
          ${drawProfileRows(profiles().map(rowOf))}
        </section>
        ${
          profile
            ? drawNetworkCard({
                profile,
                status: statusOf(profile),
                adapters,
                edit: (change) => edit(profile.id, change),
                rename: (text) => rename(profile.id, text),
                duplicate: isFull() ? undefined : () => duplicate(profile),
              })
            : nothing
        }
      </div>`;
    },
  };
}
