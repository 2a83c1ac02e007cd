import type { WebSocket } from 'ws';
import { askingPage, failedReply, type Handlers, handlerName, type PageLoad } from './operations';
import { ENDED, type Incoming, type Outgoing } from './page-wire';
import { decodeMessage, encodeMessage } from './wire';

const LONGEST_GOODBYE_MS = 1000;

/** One load of a page, as the main process speaks with it. */
export interface PageConnection {
  /** The page has connected, for the first time or anew: what waited for it is sent. */
  open(socket: WebSocket): void;
  /** An event by its name. */
  send(event: string, payload: unknown): void;
  end(): void;
}

export function createPageConnection(
  page: PageLoad,
  handlers: Handlers,
  onLost: () => void,
): PageConnection {
  const beforeOpen: ReturnType<typeof encodeMessage>[] = [];
  let socket: WebSocket | null = null;
  let ended = false;

  async function answer(
    reply: (content: unknown) => void,
    message: string | Uint8Array<ArrayBuffer>,
  ): Promise<void> {
    let channel = '';
    try {
      const [asked, args] = decodeMessage(message) as Outgoing;
      channel = asked;
      const name = handlerName(page.kind, channel);
      if (!name) throw new Error(`This window can't ask for ${channel}.`);
      const handler = handlers[name] as (from: PageLoad, ...args: unknown[]) => unknown;
      reply(await handler(askingPage(page, channel), ...args));
    } catch (error) {
      console.warn(`Request "${channel}" of the ${page.kind} window failed:`, error);
      reply(failedReply(channel, error));
    }
  }

  return {
    open(connected) {
      socket = connected;
      let requests = 0;
      connected.on('message', (data: Buffer<ArrayBuffer>, isBinary) => {
        if (ended) return;
        requests += 1;
        const number = requests;
        // A socket that was closed meanwhile drops the reply.
        const reply = (content: unknown) =>
          connected.send(encodeMessage([number, content] satisfies Incoming));
        answer(reply, isBinary ? data : data.toString());
      });
      // A broken socket closes by itself.
      connected.on('error', () => {});
      connected.on('close', () => {
        if (ended || socket !== connected) return;
        socket = null;
        onLost();
      });
      for (const message of beforeOpen.splice(0)) connected.send(message);
    },

    send(event, payload) {
      const message = encodeMessage([event, payload] satisfies Incoming);
      if (socket) socket.send(message);
      else beforeOpen.push(message);
    },

    end() {
      ended = true;
      socket?.close(ENDED);
      // A page that hangs doesn't take part in the closing.
      setTimeout(() => socket?.terminate(), LONGEST_GOODBYE_MS).unref();
    },
  };
}
