/**
 * Everything that a page can ask of the main process and hear from it. The page's `PageBridge`
 * and the typed handlers of the main process are both made from this table.
 */

/** `ok` false always says why; `canceled` means that the operator dismissed a dialog. */
export type Failure = { ok: false; error?: string; code?: string; canceled?: true };
export type Result<Payload = unknown> = ({ ok: true } & Payload) | Failure;

interface Request<Channel extends string, Given extends unknown[], Sent extends unknown[], Reply> {
  channel: Channel;
  /** What is sent for what the page gave: defaults are applied in the page. */
  complete: (...given: Given) => Sent;
  /** Only a type: the reply of the channel's handler. */
  reply?: Reply;
}

function request<Reply>() {
  return <Channel extends string, Given extends unknown[], Sent extends unknown[]>(
    channel: Channel,
    complete: (...given: Given) => [...Sent],
  ): Request<Channel, Given, [...Sent], Reply> => ({ channel, complete });
}

export interface StartupCommandText {
  type: 'new' | 'open-project';
  source: string;
  /** Counts up with every command; a page drops what isn't newer than the last one it took. */
  number: number;
  path?: string;
  data?: string;
}

export const requests = {
  setWindowTitle: request<Result>()('set-window-title', (title: string) => [title]),
  getStartupCommand: request<Result<{ command: StartupCommandText | null }>>()(
    'get-startup-command',
    () => [],
  ),
};

type Requests = typeof requests;
type RequestOf<C extends Channel> = Extract<Requests[keyof Requests], { channel: C }>;

export type Channel = Requests[keyof Requests]['channel'];
export type ArgumentsOf<C extends Channel> = ReturnType<RequestOf<C>['complete']>;
export type ReplyOf<C extends Channel> = NonNullable<RequestOf<C>['reply']>;

export type PageKind = 'start' | 'workspace' | 'settings' | 'output';

/** One load of one page: a page that loads anew is another one. */
export interface PageLoad {
  readonly id: number;
  readonly kind: PageKind;
}

/** The main process answers each channel with exactly one of these. */
export type Handlers = {
  [C in Channel]: (from: PageLoad, ...args: ArgumentsOf<C>) => ReplyOf<C> | Promise<ReplyOf<C>>;
};

/** The events that the main process pushes to pages, by channel. */
export interface Events {
  'startup-command': StartupCommandText;
}
