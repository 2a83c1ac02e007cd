import type { NetworkAdapter } from '../../bridge/requests/network';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { HIGHEST_PORT } from '../../morvane-core/settings/network-profiles';
import type { NetworkProfile } from '../../morvane-core/settings/profiles';
import { resolveBind } from './addresses';

/** One thing that a profile has open on the network, by all that it was opened for. */
export type Service =
  | { kind: 'osc-input'; address: string; port: number }
  | { kind: 'osc-output'; host: string; port: number }
  | { kind: 'beacon'; name: string; address: string; oscPort: number }
  | { kind: 'status-server'; address: string; port: number };

/** What becomes of a profile. */
export interface ProfilePlan {
  profile: DeepReadonly<NetworkProfile>;
  bindAddress: string;
  state: 'disabled' | 'error' | 'listening';
  message: string;
  /** What it has open when all went well, in the order in which it opens. */
  services: Service[];
}

type Control = Pick<DeepReadonly<SettingsDocument['control']>, 'osc' | 'remote'>;

export function planProfiles(
  profiles: readonly DeepReadonly<NetworkProfile>[],
  control: Control,
  adapters: readonly NetworkAdapter[],
): ProfilePlan[] {
  const taken = new Map<string, string>();
  return profiles.map((profile) => {
    const bindAddress = resolveBind(profile, adapters);
    const idle = { profile, bindAddress, services: [] };
    if (!profile.enabled) return { ...idle, state: 'disabled', message: 'Disabled' };

    const { inputPort } = profile.osc;
    const services = servicesOf(profile, control, bindAddress);
    const isReceiving = services.some(({ kind }) => kind === 'osc-input');
    if (!isReceiving) return { ...idle, services, state: 'listening', message: 'Ready' };

    const place = `${bindAddress}:${inputPort}`;
    const owner = taken.get(place);
    if (owner !== undefined) {
      const message = `Port ${inputPort} is already used by "${owner}"`;
      return { ...idle, state: 'error', message };
    }
    taken.set(place, profile.name);
    return { ...idle, services, state: 'listening', message: `Listening ${place}` };
  });
}

function servicesOf(
  { name, osc, discovery, remoteAccess }: DeepReadonly<NetworkProfile>,
  control: Control,
  address: string,
): Service[] {
  const services: Service[] = [];
  if (control.osc.enabled && control.osc.receive && osc.receive) {
    services.push({ kind: 'osc-input', address, port: osc.inputPort });
  }
  if (osc.send) services.push({ kind: 'osc-output', host: osc.outputHost, port: osc.outputPort });
  // The beacon goes to the port above that of the input.
  if (discovery.enabled && osc.inputPort < HIGHEST_PORT) {
    services.push({ kind: 'beacon', name, address, oscPort: osc.inputPort });
  }
  if (control.remote.enabled && remoteAccess.enabled) {
    services.push({ kind: 'status-server', address, port: remoteAccess.port });
  }
  return services;
}
