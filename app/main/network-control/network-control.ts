import type { NetworkProfileStatus } from '../../bridge/requests/network';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../morvane-core/settings/document';

/** Everything that listens or sends on the network for the show: OSC, discovery, remote status. */
export interface NetworkControl {
  /** Starts each network profile anew and stops what is no longer wanted. */
  apply(
    network: DeepReadonly<SettingsDocument['network']>,
    control: DeepReadonly<SettingsDocument['control']>,
  ): Promise<{ ok: true; profiles: NetworkProfileStatus[] }>;
}

/** Not built yet: nothing listens. */
export function createNetworkControl(): NetworkControl {
  return { apply: async () => ({ ok: true, profiles: [] }) };
}
