import type { RemoteInfo } from 'node:dgram';
import { bindSocket, closeSocket, type OpenService } from './udp-socket';

/**
 * Here messages wait while this process is busy. The system's own size holds a few hundred, and the
 * GO after them would be lost.
 */
const RECEIVE_BUFFER = 4 * 2 ** 20;

export async function openOscInput(
  { address, port }: { address: string; port: number },
  hear: (datagram: Buffer, sender: RemoteInfo) => void,
  failed: (error: Error) => void,
): Promise<OpenService> {
  const socket = await bindSocket({}, { address, port }, failed);
  socket.on('message', hear);
  try {
    socket.setRecvBufferSize(RECEIVE_BUFFER);
  } catch {
    // Some systems refuse so much. The socket keeps the size that it has.
  }
  return { end: () => closeSocket(socket) };
}
