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

/** The page's end of the wire. Never rejects: what can't be answered gets its failure reply. */
export function connectWire(socket: WebSocket): Wire {
  const listeners = new Map<string, Set<Listener>>();
  const waiting = new Map<number, { settle(reply: unknown): void; fail(error: unknown): void }>();
  const beforeOpen: ReturnType<typeof encodeMessage>[] = [];
  let requests = 0;

  socket.binaryType = 'arraybuffer';
  socket.addEventListener('open', () => {
    for (const message of beforeOpen.splice(0)) socket.send(message);
  });
  socket.addEventListener('message', ({ data }) => {
    const [about, content] = decodeMessage(data) as Incoming;
    if (typeof about === 'string') return tell(about, content);
    waiting.get(about)?.settle(content);
    waiting.delete(about);
  });
  socket.addEventListener('close', () => {
    for (const { fail } of waiting.values()) fail(CONNECTION_LOST);
    waiting.clear();
  });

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

  return {
    request: (channel, args) =>
      new Promise((settle) => {
        const fail = (error: unknown) => settle(failedReply(channel, error));
        if (socket.readyState > socket.OPEN) return fail(CONNECTION_LOST);
        let message: ReturnType<typeof encodeMessage>;
        try {
          message = encodeMessage([channel, args] satisfies Outgoing);
        } catch (error) {
          return fail(error);
        }
        requests += 1;
        waiting.set(requests, { settle, fail });
        if (socket.readyState === socket.OPEN) socket.send(message);
        else beforeOpen.push(message);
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
