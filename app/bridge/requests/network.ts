import { type Result, request } from '../request';

export interface NetworkAdapter {
  id: string;
  name: string;
  address: string;
  netmask: string;
  mac: string;
}

export interface NetworkProfileStatus {
  profileId: string;
  name: string;
  /** Milliseconds since the epoch. */
  updatedAt: number;
  state: 'disabled' | 'error' | 'listening';
  message: string;
  bindAddress?: string;
  inputPort?: number;
  output?: string;
  discovery?: boolean;
  remoteAccess?: boolean;
}

export type OscArgument = string | number | boolean | null;

/** An OSC message that arrived. */
export interface OscCommand {
  profileId: string;
  profileName: string;
  address: string;
  args: OscArgument[];
  remoteAddress: string;
  remotePort: number;
}

const sent = request<Result>();
const listed = (args: readonly OscArgument[] | undefined) => (Array.isArray(args) ? [...args] : []);

export const networkRequests = {
  listNetworkAdapters: request<Result<{ adapters: NetworkAdapter[] }>>()(
    'network-adapters-list',
    () => [],
  ),
  getNetworkStatus: request<Result<{ profiles: NetworkProfileStatus[] }>>()(
    'network-status-list',
    () => [],
  ),
  sendOsc: sent(
    'network-osc-send',
    (profileId?: string, address?: string, args?: readonly OscArgument[]) => [
      profileId ?? '',
      address ?? '',
      listed(args),
    ],
  ),
  broadcastOsc: sent('network-osc-broadcast', (address?: string, args?: readonly OscArgument[]) => [
    address ?? '',
    listed(args),
  ]),
};
