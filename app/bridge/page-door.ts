import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';

/** Where pages of the application connect, on the loopback interface. It opens to nobody else. */
export interface PageDoor {
  /** Lets one connection in, and hands its socket over. */
  admit(enter: (socket: WebSocket) => void): Ticket;
  end(): Promise<void>;
}

/**
 * The right to connect once. It holds a secret, so it may reach its page through the desktop alone.
 */
export interface Ticket {
  /** With this the page opens its `WebSocket`. */
  readonly admission: { address: string; protocols: string[] };
  revoke(): void;
}

const HOST = '127.0.0.1';
/** The protocol that is agreed on; the secret is offered beside it, where no address or log shows it. */
const PROTOCOL = 'tavolen';

/**
 * Any program of the machine can connect. So those that don't show a ticket at once, as pages do,
 * are cut off after this time, and when there are too many of them.
 */
const LONGEST_KNOCK_MS = 2000;
const MOST_AT_THE_DOOR = 64;

export async function openPageDoor(largestMessage: number): Promise<PageDoor> {
  const admitted = new Map<string, (socket: WebSocket) => void>();

  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: largestMessage,
    handleProtocols: () => PROTOCOL,
  });
  const server = createServer({ requireHostHeader: false });
  /**
   * The connections that haven't shown a ticket yet, the oldest first, with the timer that cuts
   * them off.
   */
  const atTheDoor = new Map<Duplex, NodeJS.Timeout>();
  const leaveDoor = (socket: Duplex) => {
    clearTimeout(atTheDoor.get(socket));
    atTheDoor.delete(socket);
  };
  server.on('connection', (socket: Duplex) => {
    atTheDoor.set(
      socket,
      setTimeout(() => socket.destroy(), LONGEST_KNOCK_MS),
    );
    socket.once('close', () => leaveDoor(socket));
    // The oldest goes, so that nobody can keep a page out.
    const [oldest] = atTheDoor.keys();
    if (atTheDoor.size <= MOST_AT_THE_DOOR || !oldest) return;
    leaveDoor(oldest);
    oldest.destroy();
  });
  server.on('upgrade', (request, socket, head) => {
    const enter = takeAdmission(request);
    leaveDoor(socket);
    if (enter) sockets.handleUpgrade(request, socket, head, enter);
    else socket.destroy();
  });
  // Whoever connects otherwise learns nothing, not even that somebody listens.
  for (const event of ['request', 'checkContinue', 'checkExpectation']) {
    server.on(event, (request: IncomingMessage) => request.socket.destroy());
  }
  server.on('clientError', (_error, socket: Duplex) => socket.destroy());

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, HOST, resolve);
  });
  const host = `${HOST}:${(server.address() as AddressInfo).port}`;

  function takeAdmission({ headers }: IncomingMessage) {
    if (headers.origin !== 'file://' || headers.host !== host) return undefined;
    const secret = headers['sec-websocket-protocol']?.split(',')[1]?.trim() ?? '';
    const enter = admitted.get(secret);
    admitted.delete(secret);
    return enter;
  }

  return {
    admit(enter) {
      const secret = randomBytes(32).toString('hex');
      admitted.set(secret, enter);
      return {
        admission: { address: `ws://${host}`, protocols: [PROTOCOL, secret] },
        revoke: () => admitted.delete(secret),
      };
    },
    async end() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
