import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** What the main process and the browser, or one of its pages, say to each other. */
export interface Session {
  /** Rejects when the browser refuses the command, and with `Gone`. */
  send<C extends keyof Commands>(
    command: C,
    ...params: Commands[C]['paramsType']
  ): Promise<Commands[C]['returnType']>;
  on<E extends keyof Events>(event: E, listener: (...payload: Events[E]) => void): () => void;
  /** Resolves when the page is closed, or the whole browser has ended. */
  readonly ended: Promise<void>;
}

export interface DebuggingPipe extends Session {
  /** The conversation with a page that the browser has attached to. */
  page(sessionId: string): Session;
}

/** The page has crashed, or it, its window or the whole browser has gone before the command was done. */
export class Gone extends Error {}

/**
 * For commands that needn't be carried out any more once a page, its window or the browser is gone.
 */
export async function unlessGone<Result>(doing: Promise<Result>): Promise<Result | undefined> {
  try {
    return await doing;
  } catch (error) {
    if (error instanceof Gone) return undefined;
    throw error;
  }
}

/** Speaks with a browser that was started with `--remote-debugging-pipe`. */
export function openDebuggingPipe(toBrowser: Writable, fromBrowser: Readable): DebuggingPipe {
  const pages = new Map<string, OpenSession>();
  let lastId = 0;

  const open = (sessionId?: string) =>
    openSession((method, params) => {
      lastId += 1;
      toBrowser.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      return lastId;
    });

  const browser = open();
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    pages.get(sessionId)?.end();
    pages.delete(sessionId);
  });

  const end = () => {
    for (const session of [browser, ...pages.values()]) session.end();
  };
  fromBrowser.on('close', end).on('error', end);
  toBrowser.on('error', end);
  readMessages(fromBrowser, (message) => {
    const session = message.sessionId ? pages.get(message.sessionId) : browser;
    session?.receive(message);
  });

  return {
    ...browser,
    page(sessionId) {
      const page = pages.get(sessionId) ?? open(sessionId);
      pages.set(sessionId, page);
      return page;
    },
  };
}

type Message = { sessionId?: string } & (
  | { id: number; result: unknown }
  | { id: number; error: { message: string } }
  | { method: string; params: unknown }
);

interface Waiting {
  command: string;
  resolve(result: never): void;
  reject(error: Error): void;
}

interface OpenSession extends Session {
  receive(message: Message): void;
  end(): void;
}

/** `write` sends a command and returns its number. */
function openSession(write: (command: string, params: unknown) => number): OpenSession {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<(...payload: never) => void>>();
  let isOpen = true;
  let resolveEnded = () => {};
  const ended = new Promise<void>((resolve) => {
    resolveEnded = resolve;
  });

  return {
    ended,
    send(command, ...[params]) {
      return new Promise((resolve, reject) => {
        if (isOpen) waiting.set(write(command, params), { command, resolve, reject });
        else reject(new Gone(`${command}: the page is gone`));
      });
    },
    on(event, listener) {
      const those = listeners.get(event) ?? new Set();
      listeners.set(event, those.add(listener));
      return () => those.delete(listener);
    },
    receive(message) {
      if ('method' in message) {
        for (const listener of [...(listeners.get(message.method) ?? [])]) {
          listener(...([message.params] as never));
        }
        return;
      }
      const asked = waiting.get(message.id);
      waiting.delete(message.id);
      if ('result' in message) asked?.resolve(message.result as never);
      else asked?.reject(toError(`${asked.command}: ${message.error.message}`));
    },
    end() {
      isOpen = false;
      for (const { command, reject } of waiting.values()) {
        reject(new Gone(`${command}: the page is gone`));
      }
      waiting.clear();
      listeners.clear();
      resolveEnded();
    },
  };
}

/** How the browser says that there is no such window or page any more. */
const GONE =
  /No target with given id|Browser window not found|Session with given id not found|Target crashed/;

const toError = (message: string) => (GONE.test(message) ? new Gone(message) : new Error(message));

/** Messages end with a zero byte. */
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
