import { createSocket, type Socket, type SocketOptions } from 'node:dgram';
import { once } from 'node:events';
import { errorCode } from '../files/error-code';

/** Something that is open on the network. */
export interface OpenService {
  /** Resolves when its port is free again. */
  end(): Promise<void>;
}

/** Resolves once it can be used. Later errors go to `failed`: unheard, they would end the process. */
export async function bindSocket(
  options: Omit<SocketOptions, 'type'>,
  place: { address?: string; port: number },
  failed: (error: Error) => void,
): Promise<Socket> {
  const socket = createSocket({ type: 'udp4', ...options });
  try {
    socket.bind(place);
    await once(socket, 'listening');
  } catch (error) {
    socket.close();
    throw error;
  }
  return socket.on('error', failed);
}

export function closeSocket(socket: Socket): Promise<void> {
  return new Promise((closed) => socket.close(closed));
}

/** Whether this machine has the address, also while its cable is unplugged. */
export async function hasAddress(address: string): Promise<boolean> {
  try {
    await closeSocket(await bindSocket({}, { address, port: 0 }, () => {}));
    return true;
  } catch (error) {
    return errorCode(error) !== 'EADDRNOTAVAIL';
  }
}
