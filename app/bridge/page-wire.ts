import { failedReply } from './operations';
import type { Wire } from './page-bridge';
import { decodeMessage, encodeMessage } from './wire';

type Listener = (payload: unknown) => void;

/**
 * What the main process sends. `about` is the number of the request that it answers, or the name of an
 * event. Both ends number what they send. What the other end hasn't heard when a socket breaks is sent
 * again over the next one, and what it has heard before is left out by its number.
 */
export type FromMain = [number: number, about: number | string, content: unknown];
/** What a page sends: a request, or the number of what it has just heard. */
export type FromPage = [number: number, channel: string, args: readonly unknown[]] | number;

const CONNECTION_LOST =
  'The connection to the main process of Tavolen is lost. Please start Tavolen again.';

/** The code with which the main process closes a connection for good. */
export const ENDED = 4000;
/** How long the requests of a page that has never reached the main process wait for that. */
const LONGEST_FIRST_WAIT_MS = 5000;
const RETRY_MS = 100;

/** Opens a new socket to the main process. */
type Connect = () => WebSocket;

export interface PageWire extends Wire {
  /** Takes a new socket in the place of the last one. */
  goOnOver(connect: Connect): void;
}

interface Asked {
  message: ReturnType<typeof encodeMessage>;
  settle(reply: unknown): void;
  fail(error: unknown): void;
}

/** The page's end of the wire. Never rejects: what can't be answered gets its failure reply. */
export function connectWire(first: Connect): PageWire {
  const listeners = new Map<string, Set<Listener>>();
  /** The requests without a reply so far, by their numbers. */
  const waiting = new Map<number, Asked>();
  /** The newest one, and the same once it is open. */
  let socket: WebSocket;
  let open: WebSocket | null = null;
  let requests = 0;
  let heard = 0;
  let hasConnected = false;
  let isLost = false;
  let firstWait: ReturnType<typeof setTimeout> | undefined;

  function lose(): void {
    isLost = true;
    for (const { fail } of waiting.values()) fail(CONNECTION_LOST);
    waiting.clear();
  }

  function goOnOver(connect: Connect): void {
    const next = connect();
    [socket, open] = [next, null];
    next.binaryType = 'arraybuffer';
    next.addEventListener('open', () => {
      if (socket !== next) return;
      open = next;
      [hasConnected, isLost] = [true, false];
      clearTimeout(firstWait);
      for (const { message } of waiting.values()) next.send(message);
    });
    next.addEventListener('message', ({ data }) => {
      const [number, about, content] = decodeMessage(data) as FromMain;
      next.send(encodeMessage(number satisfies FromPage));
      if (number <= heard) return;
      heard = number;
      if (typeof about === 'string') return tell(about, content);
      waiting.get(about)?.settle(content);
      waiting.delete(about);
    });
    next.addEventListener('close', ({ code }) => {
      if (socket !== next) return;
      if (code === ENDED) return lose();
      if (!hasConnected) firstWait ??= setTimeout(lose, LONGEST_FIRST_WAIT_MS);
      // The main process learns of a connection when it is open, so nobody else tries again. One fails
      // while the browser's network process starts anew.
      if (!open) setTimeout(() => socket === next && goOnOver(connect), RETRY_MS);
      open = null;
    });
  }

  /** A listener that fails keeps no other from hearing the event. */
  function tell(event: string, payload: unknown): void {
    for (const listener of [...(listeners.get(event) ?? [])]) {
      try {
        listener(payload);
      } catch (error) {
        reportError(error);
      }
    }
  }

  goOnOver(first);
  return {
    goOnOver,

    request: (channel, args) =>
      new Promise((settle) => {
        const fail = (error: unknown) => settle(failedReply(channel, error));
        if (isLost) return fail(CONNECTION_LOST);
        try {
          requests += 1;
          const message = encodeMessage([requests, channel, args] satisfies FromPage);
          waiting.set(requests, { message, settle, fail });
          open?.send(message);
        } catch (error) {
          fail(error);
        }
      }),

    on(event, listener) {
      // Each call has an entry of its own, also for the same listener.
      const entry: Listener = (payload) => listener(payload);
      const entries = listeners.get(event) ?? new Set();
      listeners.set(event, entries.add(entry));
      return () => entries.delete(entry);
    },
  };
}
