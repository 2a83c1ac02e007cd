import type { Handlers } from '../../bridge/operations';
import type { Result } from '../../bridge/request';
import type { networkRequests } from '../../bridge/requests/network';
import { errorText } from '../../morvane-core/error-text';
import type { NetworkControl } from './network-control';

type NetworkChannel = (typeof networkRequests)[keyof typeof networkRequests]['channel'];

/** What pages ask of the network. */
export function createNetworkRequests(network: NetworkControl): Pick<Handlers, NetworkChannel> {
  return {
    'network-adapters-list': () => ({ ok: true, adapters: network.adapters() }),
    'network-status-list': () => ({ ok: true, profiles: network.status() }),
    'network-osc-send': (_from, profileId, address, args) =>
      answer(network.send(profileId, address, args)),
    'network-osc-broadcast': (_from, address, args) => answer(network.broadcast(address, args)),
  };
}

async function answer(sending: Promise<boolean | number>): Promise<Result> {
  try {
    return { ok: Boolean(await sending) };
  } catch (error) {
    return { ok: false, error: errorText(error) };
  }
}
