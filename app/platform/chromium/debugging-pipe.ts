import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** What the main process and the browser, or one of its pages, say to each other. */
export interface Session {
  /** Rejects when the browser refuses the command, or when the page or the browser is gone. */
  send<C extends keyof Commands>(
    command: C,
    ...params: Commands[C]['paramsType']
  ): Promise<Commands[C]['returnType']>;
  on<E extends keyof Events>(event: E, listener: (...payload: Events[E]) => void): () => void;
}

export interface DebuggingPipe extends Session {
  /** The conversation with a page that the browser has attached to. */
  session(sessionId: string): Session;
  /** Resolves when the browser has closed its end. */
  readonly closed: Promise<void>;
}

type Message =
  | { id: number; result: unknown }
  | { id: number; error: { message: string } }
  | { method: string; params: unknown; sessionId?: string };

interface Waiting {
  command: string;
  sessionId: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}

/** Speaks with a browser that was started with `--remote-debugging-pipe`. */
export function openDebuggingPipe(toBrowser: Writable, fromBrowser: Readable): DebuggingPipe {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<(...payload: never) => void>>();
  let lastId = 0;
  let open = true;

  const session = (sessionId?: string): Session => ({
    send(command, ...[params]) {
      return new Promise((resolve, reject) => {
        if (!open) {
          reject(new Error(`${command}: the browser has ended`));
          return;
        }
        lastId += 1;
        waiting.set(lastId, { command, sessionId, resolve, reject });
        toBrowser.write(`${JSON.stringify({ id: lastId, method: command, params, sessionId })}\0`);
      });
    },
    on(event, listener) {
      const key = listenerKey(event, sessionId);
      const those = listeners.get(key) ?? new Set();
      listeners.set(key, those.add(listener));
      return () => those.delete(listener);
    },
  });

  const giveUp = (why: string, concerns: (command: Waiting) => boolean) => {
    for (const [id, command] of waiting) {
      if (!concerns(command)) continue;
      waiting.delete(id);
      command.reject(new Error(`${command.command}: ${why}`));
    }
  };

  const receive = (message: Message) => {
    if ('method' in message) {
      const those = listeners.get(listenerKey(message.method, message.sessionId));
      for (const listener of [...(those ?? [])]) listener(...([message.params] as never));
      return;
    }
    const command = waiting.get(message.id);
    if (!command) return;
    waiting.delete(message.id);
    if ('error' in message) {
      command.reject(new Error(`${command.command}: ${message.error.message}`));
    } else {
      command.resolve(message.result as never);
    }
  };

  const browser = session();
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    giveUp('the page is gone', (command) => command.sessionId === sessionId);
    for (const key of listeners.keys()) if (key.startsWith(`${sessionId} `)) listeners.delete(key);
  });

  const closed = new Promise<void>((resolve) => {
    const close = () => {
      open = false;
      giveUp('the browser has ended', () => true);
      resolve();
    };
    fromBrowser.on('close', close).on('error', close);
    toBrowser.on('error', close);
  });

  readMessages(fromBrowser, receive);
  return { ...browser, session, closed };
}

const listenerKey = (event: string, sessionId = 'browser') => `${sessionId} ${event}`;

function readMessages(stream: Readable, receive: (message: Message) => void): void {
  let begun: Buffer[] = [];
  stream.on('data', (chunk: Buffer) => {
    let from = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
      const text = Buffer.concat([...begun, chunk.subarray(from, end)]).toString();
      begun = [];
      from = end + 1;
      receive(JSON.parse(text));
    }
    if (from < chunk.length) begun.push(chunk.subarray(from));
  });
}
