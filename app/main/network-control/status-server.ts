/*
 * Runs a small HTTP server that answers `GET /status` with JSON. The client is checked before the
 * route, so one that `isAllowed` turns down gets 403 whatever it asks for. `getStatus` is called
 * anew for each answer.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { NetworkProfileStatus } from '../../bridge/requests/network';
import type { OpenService } from './udp-socket';

const MOST_CONNECTIONS = 64;
const LONGEST_REQUEST_MS = 5000;

/** Answers the profile's status to whoever may ask, and nothing else. */
export async function openStatusServer(
  { address, port }: { address: string; port: number },
  isAllowed: (client: string) => boolean,
  getStatus: () => NetworkProfileStatus | undefined,
): Promise<OpenService> {
  const server = createServer(
    {
      headersTimeout: LONGEST_REQUEST_MS,
      requestTimeout: LONGEST_REQUEST_MS,
      connectionsCheckingInterval: 1000,
    },
    ({ method, url, socket }, response) => {
      response.setHeader('Connection', 'close');
      if (!isAllowed(socket.remoteAddress ?? '')) {
        response.writeHead(403).end('Forbidden');
      } else if (method === 'GET' && url === '/status') {
        response.setHeader('Content-Type', 'application/json');
        response.end(JSON.stringify(getStatus() ?? {}));
      } else {
        response.writeHead(404).end('Tavolen Remote');
      }
    },
  );
  server.maxConnections = MOST_CONNECTIONS;
  server.listen(port, address);
  // Rejects if an `error` comes first, such as for a port in use, so the caller learns that
  // opening failed. Later errors go to the empty listener, without which they would end the
  // process.
  await once(server, 'listening');
  server.on('error', () => {});
  return {
    end() {
      const ended = new Promise<void>((resolve) => server.close(() => resolve()));
      // A silent connection would keep the port for as long as it likes.
      server.closeAllConnections();
      return ended;
    },
  };
}
