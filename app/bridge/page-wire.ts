import { failedReply } from './operations';
import type { Wire } from './page-bridge';
import { decodeMessage, encodeMessage } from './wire';

type Listener = (payload: unknown) => void;

/** The reply to the page's n-th request, or an event by its name. */
export type Incoming = [about: number | string, content: unknown];
/** Requests carry no number: the order in which they arrive is theirs. */
export type Outgoing = [channel: string, args: readonly unknown[]];

const CONNECTION_LOST =
  'The connection to the main process of Tavolen is lost. Please start Tavolen again.';

/** The code with which the main process closes a connection for good. */
export const ENDED = 4000;
/** How long requests wait for another connection when one was lost. */
const LONGEST_GAP_MS = 5000;
const RETRY_MS = 100;

/** Opens a new socket to the main process. */
type Connect = () => WebSocket;

export interface PageWire extends Wire {
  /** Takes a new socket in the place of the last one. What was on its way over that has failed. */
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
  const beforeOpen: Asked[] = [];
  let waiting = new Map<number, Asked>();
  let socket: WebSocket;
  let requests = 0;
  let isLost = false;
  let giveUp: ReturnType<typeof setTimeout> | undefined;

  function send(asked: Asked): void {
    requests += 1;
    waiting.set(requests, asked);
    socket.send(asked.message);
  }

  function failOnTheirWay(): void {
    const failed = waiting;
    waiting = new Map();
    for (const { fail } of failed.values()) fail(CONNECTION_LOST);
  }

  function goOnOver(connect: Connect): void {
    failOnTheirWay();
    const next = connect();
    let wasOpen = false;
    [socket, requests] = [next, 0];
    next.binaryType = 'arraybuffer';
    next.addEventListener('open', () => {
      [wasOpen, isLost] = [true, false];
      clearTimeout(giveUp);
      giveUp = undefined;
      for (const asked of beforeOpen.splice(0)) send(asked);
    });
    next.addEventListener('message', ({ data }) => {
      const [about, content] = decodeMessage(data) as Incoming;
      if (typeof about === 'string') return tell(about, content);
      if (socket !== next) return;
      waiting.get(about)?.settle(content);
      waiting.delete(about);
    });
    next.addEventListener('close', ({ code }) => {
      if (socket !== next) return;
      failOnTheirWay();
      giveUp ??= setTimeout(
        () => {
          isLost = true;
          for (const { fail } of beforeOpen.splice(0)) fail(CONNECTION_LOST);
        },
        code === ENDED ? 0 : LONGEST_GAP_MS,
      );
      // The main process learns of a connection when it is open, so nobody else tries again. One fails
      // while the browser's network process starts anew.
      if (!wasOpen) setTimeout(() => socket === next && goOnOver(connect), RETRY_MS);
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
          const asked = {
            message: encodeMessage([channel, args] satisfies Outgoing),
            settle,
            fail,
          };
          if (socket.readyState === socket.OPEN) send(asked);
          else beforeOpen.push(asked);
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
