/*
 * Maps the network requests of pages onto a `NetworkControl`. The two queries answer at once from
 * what it reports, while the two sends wait for a promise and turn its outcome into a result.
 */
import type { Handlers } from '../../bridge/operations';
import type { Result } from '../../bridge/request';
import type { networkRequests } from '../../bridge/requests/network';
import { errorText } from '../../morvane-core/error-text';
import type { NetworkControl } from './network-control';

/** What pages ask of the network. */
export function createNetworkRequests(
  network: NetworkControl,
): Pick<Handlers, keyof typeof networkRequests> {
  return {
    listNetworkAdapters: () => ({ ok: true, adapters: network.adapters() }),
    getNetworkStatus: () => ({ ok: true, profiles: network.status() }),
    sendOsc: (_from, profileId, address, args) => answer(network.send(profileId, address, args)),
    broadcastOsc: (_from, address, args) => answer(network.broadcast(address, args)),
  };
}

async function answer(sending: Promise<boolean | number>): Promise<Result> {
  try {
    // `false` and a count of 0 both become `ok: false` without an error text; a count of 3 becomes
    // `ok: true`.
    return { ok: Boolean(await sending) };
  } catch (error) {
    return { ok: false, error: errorText(error) };
  }
}
