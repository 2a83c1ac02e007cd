import type { Clock } from '../../morvane-core/clock';
import type { Dialogs } from '../../platform/dialogs';

/** How long the page may take to say that it heard the request. */
const ACKNOWLEDGE_MS = 3000;

/**
 * Asks a workspace's page before its window closes, since only the page knows of unsaved changes
 * and running cues. When the page doesn't answer, the operator is asked in its place.
 */
export interface CloseHandshake {
  /** Somebody wants to close the window. Resolves with whether it closes. */
  closeRequested(): Promise<boolean>;
  /** The page gives no sign of life, so it can't even report a click on the close button. */
  pageHangs(): void;
  acknowledge(requestId: number): void;
  /** The window closes; without an id, whatever request is open. */
  settle(requestId?: number): void;
  /** The operator has told the page that the window stays; the same without an id. */
  keepOpen(requestId?: number): void;
  /** The window is gone. A box that is still open goes with it. */
  end(): void;
}

export interface CloseHandshakeNeeds {
  clock: Clock;
  dialogs: Pick<Dialogs, 'showMessageBox'>;
  /** Request numbers count on over all workspaces of a run. */
  nextRequestId(): number;
  /** Hands the request to the page; false when the page has lost its way to hear it. */
  askPage(requestId: number): boolean;
  focusWindow(): void;
  /** Closes the workspace and returns to the start window. */
  goHome(): void;
}

export function createCloseHandshake(needs: CloseHandshakeNeeds): CloseHandshake {
  let request: {
    id: number;
    stopWaiting: () => void;
    outcome: Promise<boolean>;
    decide: (closes: boolean) => void;
  } | null = null;
  let box: AbortController | null = null;

  const isMeant = (requestId?: number) => requestId === undefined || request?.id === requestId;

  function conclude(closes: boolean): void {
    request?.stopWaiting();
    request?.decide(closes);
    request = null;
  }

  async function askInstead(): Promise<void> {
    if (box) return;
    const opened = new AbortController();
    box = opened;
    const answer = await needs.dialogs
      .showMessageBox({ ...fallbackBox, signal: opened.signal })
      .catch((error: unknown) => {
        console.warn('[MAIN][CONFIRM ERROR] fallback dialog failed', error);
        return CANCEL;
      });
    if (opened.signal.aborted) return;
    box = null;
    console.log('[MAIN][CONFIRM] fallback dialog result', answer);
    conclude(answer === CLOSE);
    if (answer === CLOSE) needs.goHome();
  }

  return {
    closeRequested() {
      console.log('[MAIN][CONFIRM] workspace close requested');
      if (request) {
        console.log('[MAIN][CONFIRM] close request already pending; focusing window');
        needs.focusWindow();
        return request.outcome;
      }
      const id = needs.nextRequestId();
      console.log('[MAIN][CONFIRM] close request created', id);
      const stopWaiting = needs.clock.after(ACKNOWLEDGE_MS, () => {
        console.log('[MAIN][CONFIRM] close fallback timer fired', id);
        askInstead();
      });
      let decide: (closes: boolean) => void = () => {};
      const outcome = new Promise<boolean>((resolve) => {
        decide = resolve;
      });
      request = { id, stopWaiting, outcome, decide };
      console.log('[MAIN][CONFIRM] sending app-close-request', id);
      if (needs.askPage(id)) return outcome;
      console.warn('[MAIN][CONFIRM ERROR] failed to send app-close-request', id);
      stopWaiting();
      askInstead();
      return outcome;
    },

    pageHangs: askInstead,

    acknowledge(requestId) {
      if (request?.id === requestId) request.stopWaiting();
    },

    settle(requestId) {
      if (isMeant(requestId)) conclude(true);
    },

    keepOpen(requestId) {
      if (isMeant(requestId)) conclude(false);
    },

    end() {
      conclude(true);
      box?.abort();
    },
  };
}

const CANCEL = 0;
const CLOSE = 1;

const fallbackBox = {
  kind: 'warning',
  title: 'Close Project',
  message: 'Tavolen could not open the project close confirmation.',
  detail: 'Close the current project and return to Home? Unsaved changes may be lost.',
  buttons: ['Cancel', 'Close Project'],
  defaultId: CANCEL,
  cancelId: CANCEL,
} as const;
