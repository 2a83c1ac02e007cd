import type { RemoteInfo } from 'node:dgram';
import { bindSocket, closeSocket, type OpenService } from './udp-socket';

/** The system's own buffer is full after a quarter of a second in which the process is busy. */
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
    // Some systems refuse so much, and keep what it has.
  }
  return { end: () => closeSocket(socket) };
}
