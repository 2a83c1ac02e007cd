import type { Clock } from '../../morvane-core/clock';
import { bindSocket, closeSocket, type OpenService } from './udp-socket';

const EVERY_MS = 5000;

/** Tells the whole network, again and again, where this machine listens for OSC. */
export async function openBeacon(
  { name, address, oscPort }: { name: string; address: string; oscPort: number },
  instanceId: string,
  clock: Pick<Clock, 'every'>,
): Promise<OpenService> {
  // Without a network there is nobody to tell, and that is no fault.
  const socket = await bindSocket({ reuseAddr: true }, { port: 0 }, () => {});
  socket.setBroadcast(true);
  const message = { protocol: 'morvane-discovery-v1', instanceId, name, address, oscPort };
  const tell = () => socket.send(JSON.stringify(message), oscPort + 1, '255.255.255.255', () => {});
  tell();
  const stop = clock.every(EVERY_MS, tell);
  return {
    end() {
      stop();
      return closeSocket(socket);
    },
  };
}
