/**
 * A network of the test's own, with cables that it plugs in while programs run. What the test
 * process starts from now on has it, too.
 */
import { execFileSync } from 'node:child_process';
import koffi from 'koffi';

const NEW_NETWORK = 0x40000000;

/** Only the administrator of a Linux machine may make one. */
export const ownNetwork =
  process.platform === 'linux' && process.getuid?.() === 0
    ? {}
    : { skip: 'only root on Linux can have a network of its own' };

/** Moves this process there. Returns how to plug a cable with this address into a socket. */
export function enterOwnNetwork(...sockets: string[]): (socket: string, address: string) => void {
  const unshare = koffi.load('libc.so.6').func('int unshare(int)');
  if (unshare(NEW_NETWORK) !== 0) throw new Error('The system refuses another network.');
  const ip = (command: string) => execFileSync('ip', command.split(' '));
  ip('link set lo up');
  for (const socket of sockets) ip(`link add ${socket} type veth peer name ${socket}-far`);
  return (socket, address) => {
    ip(`addr add ${address}/24 dev ${socket}`);
    ip(`link set ${socket} up`);
    ip(`link set ${socket}-far up`);
  };
}
