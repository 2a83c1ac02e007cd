import type { NetworkAdapter } from '../../bridge/requests/network';

/**
 * The adapter that a profile's `adapterId` stands for: its name and the address that it had when it was
 * chosen, or one of them. Routers hand out other addresses, so the name decides; of several addresses
 * the old one comes first.
 */
export function findAdapter(
  adapterId: string,
  adapters: readonly NetworkAdapter[],
): NetworkAdapter | undefined {
  const name = nameOfAdapter(adapterId);
  return (
    adapters.find(({ id, address }) => id === adapterId || address === adapterId) ??
    adapters.find((adapter) => adapter.name === name)
  );
}

export const nameOfAdapter = (adapterId: string) => adapterId.replace(/\|[\d.]*$/, '');
