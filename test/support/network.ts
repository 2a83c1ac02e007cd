/** OSC peers and free ports on the loopback interface, for tests of what the network does. */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import type { OscArgument } from '../../app/bridge/requests/network';
import { decodeMessage, encodeMessage } from '../../app/main/network-control/osc-codec';

export interface OscPeer {
  readonly port: number;
  /** The addresses that arrived, each followed by its arguments. */
  readonly heard: string[];
  send(port: number, address: string, ...args: OscArgument[]): void;
  sendBytes(port: number, bytes: Buffer): void;
  end(): void;
}

/** An OSC device of this machine. What it hears may be sent back at once, to `returnTo`. */
export async function openOscPeer({ returnTo }: { returnTo?: number } = {}): Promise<OscPeer> {
  const socket = createSocket('udp4');
  socket.bind(0, '127.0.0.1');
  await once(socket, 'listening');
  const heard: string[] = [];
  const sendBytes = (port: number, bytes: Buffer) => socket.send(bytes, port, '127.0.0.1');
  socket.on('message', (bytes) => {
    const { address, args } = decodeMessage(bytes);
    heard.push([address, ...args].join(' '));
    if (returnTo) sendBytes(returnTo, bytes);
  });
  return {
    port: socket.address().port,
    heard,
    sendBytes,
    send: (port, address, ...args) => sendBytes(port, encodeMessage(address, args)),
    end: () => socket.close(),
  };
}

/** Ports that nobody uses at this moment. */
export async function freePorts(count: number): Promise<number[]> {
  const peers = await Promise.all(Array.from({ length: count }, () => openOscPeer()));
  for (const peer of peers) peer.end();
  return peers.map(({ port }) => port);
}
