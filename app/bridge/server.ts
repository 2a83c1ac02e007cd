import type { Events, Handlers, PageKind, PageLoad } from './operations';
import { createPageConnection, type PageConnection } from './page-connection';
import { openPageDoor } from './page-door';
import { LARGEST_MESSAGE } from './wire';

/** The main process's end of the bridge. */
export interface BridgeServer {
  /**
   * Admits one load of one page. When that loses its connection but lives on, as it does when the
   * browser's network process has died, `handAnew` gets what it needs for another one.
   */
  admit(kind: PageKind, handAnew?: (admission: string) => void): Admission;
  /** Sends an event to a page, also when it hasn't connected yet; false when it is gone. */
  push<E extends keyof Events>(page: PageLoad, event: E, payload: Events[E]): boolean;
  end(): Promise<void>;
}

export interface Admission {
  readonly page: PageLoad;
  /**
   * A function expression for `WindowOptions.beforePage`: gives the page its `PageBridge`, or what
   * a video output has instead. Holds a secret that is good for one connection.
   */
  readonly script: string;
  /** Ends the page's connection, or its right to one. */
  revoke(): void;
}

/** `pageEnd` is the text of `bridge/before-page.js` in the application's own folder. */
export async function startBridgeServer(
  handlers: Handlers,
  pageEnd: string,
): Promise<BridgeServer> {
  // A text may take three times its length once it is sent, in UTF-8.
  const door = await openPageDoor(3 * LARGEST_MESSAGE);
  const connections = new Map<PageLoad, PageConnection>();
  let loads = 0;

  return {
    admit(kind, handAnew) {
      loads += 1;
      const page: PageLoad = { id: loads, kind };
      const connection = createPageConnection(page, handlers, () => {
        ticket = door.admit(connection.open);
        handAnew?.(JSON.stringify(ticket.admission));
      });
      connections.set(page, connection);
      let ticket = door.admit(connection.open);
      const { admission } = ticket;
      return {
        page,
        script: `(desktop) => { 'use strict'; const admission = ${JSON.stringify({ ...admission, kind })};\n${pageEnd}\n}`,
        revoke() {
          ticket.revoke();
          connections.delete(page);
          connection.end();
        },
      };
    },

    push(page, event, payload) {
      const connection = connections.get(page);
      connection?.send(event, payload);
      return connection !== undefined;
    },

    async end() {
      for (const connection of connections.values()) connection.end();
      await door.end();
    },
  };
}
