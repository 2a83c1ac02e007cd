import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import type { Events, Handlers, PageKind, PageLoad } from './operations';
import { createPageConnection, type PageConnection } from './page-connection';
import { LARGEST_MESSAGE } from './wire';

/** The main process's end of the bridge. */
export interface BridgeServer {
  /** Admits one load of one page. */
  admit(kind: PageKind): Admission;
  /** Sends an event to a page, also when it hasn't connected yet; false when it is gone. */
  push<E extends keyof Events>(page: PageLoad, event: E, payload: Events[E]): boolean;
  end(): Promise<void>;
}

export interface Admission {
  readonly page: PageLoad;
  /**
   * A function expression for `WindowOptions.beforePage`: gives the page its `PageBridge`.
   * Holds a secret that is good for one connection.
   */
  readonly script: string;
  /** Ends the page's connection, or its right to one. */
  revoke(): void;
}

const HOST = '127.0.0.1';
/** The protocol that is agreed on; the secret is offered beside it, where no address or log shows it. */
const PROTOCOL = 'tavolen';

/** `pageEnd` is the text of `bridge/before-page.js` in the application's own folder. */
export async function startBridgeServer(
  handlers: Handlers,
  pageEnd: string,
): Promise<BridgeServer> {
  const connections = new Map<PageLoad, PageConnection>();
  const admitted = new Map<string, PageConnection>();
  let loads = 0;

  const sockets = new WebSocketServer({
    noServer: true,
    // In UTF-8 a text may take three times its length.
    maxPayload: 3 * LARGEST_MESSAGE,
    handleProtocols: () => PROTOCOL,
  });
  const server = createServer({ requireHostHeader: false });
  server.on('upgrade', (request, socket, head) => {
    const connection = takeAdmission(request);
    if (!connection) return socket.destroy();
    sockets.handleUpgrade(request, socket, head, (page) => connection.open(page));
  });
  // Whoever else knocks learns nothing, not even that somebody listens.
  for (const event of ['request', 'checkContinue', 'checkExpectation']) {
    server.on(event, (request: IncomingMessage) => request.socket.destroy());
  }
  server.on('clientError', (_error, socket: Duplex) => socket.destroy());

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, HOST, resolve);
  });
  const host = `${HOST}:${(server.address() as AddressInfo).port}`;

  function takeAdmission({ headers }: IncomingMessage): PageConnection | undefined {
    if (headers.origin !== 'file://' || headers.host !== host) return undefined;
    const secret = headers['sec-websocket-protocol']?.split(',')[1]?.trim() ?? '';
    const connection = admitted.get(secret);
    admitted.delete(secret);
    return connection;
  }

  return {
    admit(kind) {
      loads += 1;
      const page: PageLoad = { id: loads, kind };
      const secret = randomBytes(32).toString('hex');
      const connection = createPageConnection(page, handlers, () => connections.delete(page));
      connections.set(page, connection);
      admitted.set(secret, connection);

      const admission = { address: `ws://${host}`, protocols: [PROTOCOL, secret] };
      return {
        page,
        script: `(desktop) => { 'use strict'; const admission = ${JSON.stringify(admission)};\n${pageEnd}\n}`,
        revoke() {
          admitted.delete(secret);
          connections.delete(page);
          connection.end();
        },
      };
    },

    push(page, event, payload) {
      const connection = connections.get(page);
      connection?.send(event, payload);
      return connection !== undefined;
    },

    async end() {
      for (const connection of connections.values()) connection.end();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
