import type { Events, Handlers, PageKind, PageLoad } from './operations';

/** The main process's end of the bridge. */
export interface BridgeServer {
  /** Admits one load of one page. */
  admit(kind: PageKind): Admission;
  /** Sends an event to a page; false when it isn't there to receive it. */
  push<E extends keyof Events>(page: PageLoad, event: E, payload: Events[E]): boolean;
  end(): Promise<void>;
}

export interface Admission {
  readonly page: PageLoad;
  /**
   * A function expression for `WindowOptions.beforePage`: gives the page its `PageBridge`.
   * Holds a secret that is good for one connection.
   */
  readonly script: string;
  /** Ends the page's connection, or its right to one. */
  revoke(): void;
}

/** `pageEnd` is the text of `bridge/before-page.js` in the application's own folder. */
export declare function startBridgeServer(
  handlers: Handlers,
  pageEnd: string,
): Promise<BridgeServer>;
