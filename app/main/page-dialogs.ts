import type { DialogPage, Handlers, PageLoad } from '../bridge/operations';
import type { Clock } from '../morvane-core/clock';
import { createGate, type Gate } from '../morvane-core/gate';
import type {
  Dialogs,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from '../platform/dialogs';

/**
 * The desktop's dialogs, as they open for pages. A file dialog needs the page of a request whose row
 * says that it opens one: what is typed before it is there must not run the show.
 *
 * There is one file dialog at a time, since one may lie forgotten behind the window. It ends with its
 * page, when the next one opens, and when another show does; it then counts as dismissed.
 */
export interface PageDialogs extends Pick<Dialogs, 'showMessageBox'> {
  showOpenDialog(from: DialogPage, options: OpenDialogOptions): Promise<string[] | null>;
  showSaveDialog(from: DialogPage, options: SaveDialogOptions): Promise<string | null>;
  /** Asks about a file that was chosen. The question takes the place of its file dialog. */
  askAboutFile(from: DialogPage, options: MessageBoxOptions): Promise<number>;
  pageGone(page: PageLoad): void;
  handlers: Pick<Handlers, 'closeFileDialog' | 'closeAnyFileDialog'>;
}

/** Until then the same command is a second click: a dialog takes a moment to appear. */
const SECOND_CLICK_MS = 1000;

export function createPageDialogs(dialogs: Dialogs, clock: Pick<Clock, 'now'>): PageDialogs {
  let open: { from: DialogPage; openedAt: number; end: AbortController; closed: Gate } | null =
    null;
  const gone = new Set<PageLoad['id']>();

  function close(): void {
    open?.end.abort();
    open = null;
  }

  /** Whether the dialog that is open, or the question about its file, belongs to this command. */
  const isOpenFor = (page: PageLoad, request: string) =>
    open?.from.id === page.id && open.from.request === request;
  const hasJustOpened = () => open !== null && clock.now() - open.openedAt < SECOND_CLICK_MS;

  async function alone<Answer>(
    from: DialogPage,
    show: (signal: AbortSignal) => Promise<Answer>,
    dismissed: Answer,
  ): Promise<Answer> {
    // Its folder may have been looked up until now.
    if (gone.has(from.id)) return dismissed;
    close();
    const end = new AbortController();
    const own = { from, openedAt: clock.now(), end, closed: createGate() };
    open = own;
    try {
      return await show(end.signal);
    } finally {
      if (open === own) open = null;
      own.closed.open();
    }
  }

  async function choose<Chosen>(
    from: DialogPage,
    show: (signal: AbortSignal) => Promise<Chosen | null>,
  ): Promise<Chosen | null> {
    if (!isOpenFor(from, from.request) || !hasJustOpened()) return alone(from, show, null);
    // The page holds its keys until this is answered, and the click has given it those back that it
    // held for the dialog.
    await open?.closed.opened;
    return null;
  }

  return {
    showMessageBox: dialogs.showMessageBox,
    showOpenDialog: (from, options) =>
      choose(from, (signal) => dialogs.showOpenDialog({ ...options, signal })),
    showSaveDialog: (from, options) =>
      choose(from, (signal) => dialogs.showSaveDialog({ ...options, signal })),
    askAboutFile: (from, options) =>
      alone(from, (signal) => dialogs.showMessageBox({ ...options, signal }), options.cancelId),

    pageGone({ id }) {
      gone.add(id);
      if (open?.from.id === id) close();
    },

    handlers: {
      closeFileDialog(from, request, why) {
        const isSecondClick = why === 'given again' && hasJustOpened();
        if (!isOpenFor(from, request) || isSecondClick) return false;
        close();
        return true;
      },
      closeAnyFileDialog() {
        close();
        return { ok: true };
      },
    },
  };
}
