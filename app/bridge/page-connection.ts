import type { WebSocket } from 'ws';
import { askingPage, failedReply, type Handlers, handlerName, type PageLoad } from './operations';
import { ENDED, type FromMain, type FromPage } from './page-wire';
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
  /** What the page hasn't heard so far, by its number. */
  const unheard = new Map<number, ReturnType<typeof encodeMessage>>();
  let sent = 0;
  let lastRequest = 0;
  let socket: WebSocket | null = null;
  let ended = false;

  function send(about: number | string, content: unknown): void {
    const message = encodeMessage([sent + 1, about, content] satisfies FromMain);
    sent += 1;
    unheard.set(sent, message);
    socket?.send(message);
  }

  async function answer(number: number, channel: string, args: readonly unknown[]): Promise<void> {
    try {
      const name = handlerName(page.kind, channel);
      if (!name) throw new Error(`This window can't ask for ${channel}.`);
      const handler = handlers[name] as (from: PageLoad, ...args: unknown[]) => unknown;
      send(number, await handler(askingPage(page, channel), ...args));
    } catch (error) {
      console.warn(`Request "${channel}" of the ${page.kind} window failed:`, error);
      send(number, failedReply(channel, error));
    }
  }

  function hear(data: Buffer<ArrayBuffer>, isBinary: boolean): void {
    const message = decodeMessage(isBinary ? data : data.toString()) as FromPage;
    if (typeof message === 'number') {
      unheard.delete(message);
      return;
    }
    const [number, channel, args] = message;
    if (number <= lastRequest) return;
    lastRequest = number;
    answer(number, channel, args);
  }

  return {
    open(connected) {
      socket = connected;
      connected.on('message', (data: Buffer<ArrayBuffer>, isBinary) => {
        if (ended) return;
        try {
          hear(data, isBinary);
        } catch (error) {
          console.warn(`A message of the ${page.kind} window can't be read:`, error);
        }
      });
      // A broken socket closes by itself.
      connected.on('error', () => {});
      connected.on('close', () => {
        if (ended || socket !== connected) return;
        socket = null;
        onLost();
      });
      for (const message of unheard.values()) connected.send(message);
    },

    send,

    end() {
      ended = true;
      socket?.close(ENDED);
      // A page that hangs doesn't take part in the closing.
      setTimeout(() => socket?.terminate(), LONGEST_GOODBYE_MS).unref();
    },
  };
}
