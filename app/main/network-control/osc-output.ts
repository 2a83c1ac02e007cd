import { createSocket } from 'node:dgram';
import type { Clock } from '../../morvane-core/clock';
import { closeSocket, type OpenService } from './udp-socket';

export interface OscOutput extends OpenService {
  /** Rejects when nobody knows where the host is. Whether the message arrives isn't known. */
  send(datagram: Buffer): Promise<void>;
}

/** Resolves with the address of a host; rejects when there is none. */
export type FindHost = (host: string) => Promise<string>;

const FIRST_ANSWER_MS = 2000;
const LOOK_AGAIN_MS = 60_000;
const RETRY_MS = 10_000;

/**
 * Looks the host up now and then, and not for each message: then some would overtake others, and
 * "stopped" arrive before "started".
 */
export function openOscOutput(
  { host, port }: { host: string; port: number },
  clock: Pick<Clock, 'after'>,
  findHost: FindHost,
): OscOutput {
  const socket = createSocket('udp4');
  // What can't be delivered is no fault of the show.
  socket.on('error', () => {});
  // The host may be the address that all devices of a network hear.
  socket.bind(0, () => socket.setBroadcast(true));
  let address: string | null = null;
  let hasEnded = false;
  let cancelNext = () => {};

  async function look(): Promise<void> {
    let found: string | null = null;
    try {
      found = await findHost(host);
    } catch {
      // The last address of the host is the best that is known.
    }
    address = found ?? address;
    if (!hasEnded) cancelNext = clock.after(found ? LOOK_AGAIN_MS : RETRY_MS, look);
  }

  const firstAnswer = new Promise<void>((answered) => {
    const cancel = clock.after(FIRST_ANSWER_MS, answered);
    look().then(() => {
      cancel();
      answered();
    });
  });

  return {
    async send(datagram) {
      // Also when the address is known by now: so all messages leave in the order in which they
      // came.
      await firstAnswer;
      if (hasEnded) return;
      if (address === null) throw new Error(`Output host not found: ${host}`);
      socket.send(datagram, port, address, () => {});
    },
    end() {
      hasEnded = true;
      cancelNext();
      return closeSocket(socket);
    },
  };
}
