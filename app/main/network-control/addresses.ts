import type { NetworkInterfaceInfo } from 'node:os';
import type { NetworkAdapter } from '../../bridge/requests/network';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { findAdapter } from '../../morvane-core/settings/network-adapter';
import type { NetworkProfile } from '../../morvane-core/settings/profiles';

type Profile = DeepReadonly<NetworkProfile>;

/** The addresses by which other machines reach this one. */
export function listAdapters(
  interfaces: NodeJS.Dict<readonly NetworkInterfaceInfo[]>,
): NetworkAdapter[] {
  return Object.entries(interfaces).flatMap(([name, addresses = []]) =>
    addresses
      .filter(({ family, internal }) => family === 'IPv4' && !internal)
      .map(({ address, netmask, mac }) => ({
        id: `${name}|${address}`,
        name,
        address,
        netmask,
        mac,
      })),
  );
}

/**
 * Where the profile would listen now: at one address, and not in every network of the machine. Null
 * while the adapter that the operator has chosen is gone: a GO from another network is none.
 */
export function resolveBind(
  { adapterId, localIp }: Pick<Profile, 'adapterId' | 'localIp'>,
  adapters: readonly NetworkAdapter[],
): string | null {
  if (!isAutomatic(adapterId)) return findAdapter(adapterId, adapters)?.address ?? null;
  if (localIp && !isAutomatic(localIp)) return localIp;
  const preferred = adapters.find(({ address }) => isPrivate(address)) ?? adapters[0];
  return preferred?.address ?? EVERYWHERE;
}

const isAutomatic = (chosen: string) => /^auto/i.test(chosen);

/** Listening here, a profile hears what is sent to any address of the machine. */
export const EVERYWHERE = '0.0.0.0';

/** Whether the profile listens to this sender. */
export function isAllowed(
  { mode, manualAllowList }: Profile['allowedDevices'],
  sender: string,
): boolean {
  // A socket for both kinds of addresses writes the older ones like this.
  const address = sender.replace(/^::ffff:/, '');
  return mode === 'manual' ? manualAllowList.includes(address) : isPrivate(address);
}

function isPrivate(address: string): boolean {
  return /^(127\.0\.0\.1$|10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)/.test(address);
}
