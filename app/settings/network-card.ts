import { html, nothing } from 'lit-html';
import type { NetworkAdapter, NetworkProfileStatus } from '../bridge/requests/network';
import type { DeepReadonly } from '../morvane-core/deep-readonly';
import { findAdapter } from '../morvane-core/settings/network-adapter';
import { ALLOWED_DEVICES, HIGHEST_PORT } from '../morvane-core/settings/network-profiles';
import type { NetworkProfile } from '../morvane-core/settings/profiles';
import { shownField, textField } from './fields';
import { settingsOf } from './setting';

/** How a profile runs, as it was last applied. A profile that was never applied is `waiting`. */
export type NetworkStatus = Pick<NetworkProfileStatus, 'message' | 'bindAddress'> & {
  state: NetworkProfileStatus['state'] | 'waiting';
};

/** The sign by which each state is shown. */
export const SIGNALS = {
  listening: 'ready',
  waiting: 'wait',
  error: 'problem',
  disabled: 'off',
} as const;

/** The editor of one network profile. */
export function drawNetworkCard({
  profile,
  status: { state, message, bindAddress },
  adapters,
  edit,
  rename,
  duplicate,
}: {
  profile: DeepReadonly<NetworkProfile>;
  status: NetworkStatus;
  adapters: readonly NetworkAdapter[];
  edit(change: (profile: NetworkProfile) => void): void;
  rename(text: string): void;
  /** Missing while there is no room for one more. */
  duplicate?(): void;
}) {
  const setting = settingsOf<NetworkProfile>({ read: () => profile, edit });
  const { mode, manualAllowList } = profile.allowedDevices;
  const port = { min: 1, max: HIGHEST_PORT };
  const chosen = findAdapter(profile.adapterId, adapters);

  /** One address a line. */
  function allow(text: string): void {
    edit(({ allowedDevices }) => {
      allowedDevices.manualAllowList = text.split('\n');
    });
  }

  return html`<section class="fields">
    <div class="section-head">
      <h2>Network Configuration</h2>
      <button type="button" ?disabled=${!duplicate} @click=${duplicate}>Duplicate</button>
    </div>
    ${textField({ label: 'Profile Name', isName: true, value: profile.name, write: rename })}
    ${setting('enabled', 'Enabled')}
    ${setting('adapterId', 'Adapter', {
      choices: [
        ['automatic', 'Automatic'],
        ...adapters.map((adapter) => {
          const { id, name, address } = adapter;
          // It may have had another address when it was chosen.
          const value = adapter === chosen ? profile.adapterId : id;
          return [value, `${name} — ${address}`] as const;
        }),
      ],
    })}
    ${shownField(
      'Local IP',
      html`<span class="ip-address" data-i18n-ignore>${
        bindAddress || profile.localIp || 'auto'
      }</span>`,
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
      choices: ALLOWED_DEVICES.choices,
    })}
    ${
      mode === 'manual'
        ? textField({
            label: 'Allowed IPs',
            value: manualAllowList.join('\n'),
            rows: 3,
            write: allow,
          })
        : nothing
    }
    <p class="live-status">
      <span class="badge badge-${SIGNALS[state]}">${state.toUpperCase()}</span>
      <span data-i18n-ignore>${message || 'Waiting for Apply'}</span>
    </p>
  </section>`;
}
