import type { WebSocket } from 'ws';
import { failedReply, type Handlers, mayAsk, type PageLoad } from './operations';
import type { Incoming, Outgoing } from './page-wire';
import { decodeMessage, encodeMessage } from './wire';

/** One load of a page, as the main process speaks with it. */
export interface PageConnection {
  /** The page has connected: what waited for it is sent. */
  open(socket: WebSocket): void;
  /** An event by its name, or the reply to the page's n-th request. */
  send(about: string | number, content: unknown): void;
  end(): void;
}

export function createPageConnection(
  page: PageLoad,
  handlers: Handlers,
  onClosed: () => void,
): PageConnection {
  const beforeOpen: ReturnType<typeof encodeMessage>[] = [];
  let socket: WebSocket | null = null;
  let requests = 0;

  function send(about: string | number, content: unknown): void {
    const message = encodeMessage([about, content] satisfies Incoming);
    if (socket) socket.send(message);
    else beforeOpen.push(message);
  }

  async function answer(number: number, message: string | Uint8Array<ArrayBuffer>): Promise<void> {
    let channel = '';
    try {
      const [asked, args] = decodeMessage(message) as Outgoing;
      channel = asked;
      if (!mayAsk(page.kind, channel)) throw new Error(`This window can't ask for ${channel}.`);
      const handler = handlers[channel] as (from: PageLoad, ...args: unknown[]) => unknown;
      send(number, await handler(page, ...args));
    } catch (error) {
      console.warn(`Request "${channel}" of the ${page.kind} window failed:`, error);
      send(number, failedReply(channel, error));
    }
  }

  return {
    open(connected) {
      socket = connected;
      socket.on('message', (data: Buffer<ArrayBuffer>, isBinary) => {
        requests += 1;
        answer(requests, isBinary ? data : data.toString());
      });
      // A broken socket closes by itself.
      socket.on('error', () => {});
      socket.on('close', onClosed);
      for (const message of beforeOpen.splice(0)) socket.send(message);
    },
    send,
    end: () => socket?.terminate(),
  };
}
