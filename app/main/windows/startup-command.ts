import type { ReplyOf, StartupCommand } from '../../bridge/operations';
import type { OpenShow } from '../../bridge/requests/windows';
import type { ReadProject } from '../shows/show-files';

/** A command before it has its number. */
export type WorkspaceCommand =
  | { type: 'new'; source: string }
  | { type: 'open-project'; source: string; path: string; data: string; waitedMs: number };

/** The command last handed to a workspace. It stays, so that the page can ask for it at any time. */
export interface PendingStartupCommand {
  get(): StartupCommand | null;
  set(command: WorkspaceCommand): StartupCommand;
  /** The show that the page has opened since. */
  follow(show: OpenShow): void;
  /** The path of the show that is open, as the page knows it; null when there is none. */
  openShow(): string | null;
  /** The keys that start cues of the show that is open; none without one. */
  cueKeys(): readonly string[];
  /**
   * The page is gone: the next one gets the show that was open, as its file is by then. For one
   * that was never saved there is no command, and the page begins with an empty one.
   */
  expire(): void;
  /** What a page that asks for it gets. */
  answer(): Promise<ReplyOf<'getStartupCommand'>>;
}

export function createPendingStartupCommand(
  readProjectFile: (path: string) => Promise<ReadProject>,
): PendingStartupCommand {
  let pending: StartupCommand | null = null;
  let open: OpenShow | null = null;
  let expired = false;
  let lastNumber = 0;

  function set(command: WorkspaceCommand): StartupCommand {
    lastNumber += 1;
    pending = { ...command, number: lastNumber };
    expired = false;
    return pending;
  }

  return {
    get: () => pending,
    set,
    follow(show) {
      open = show;
    },
    openShow: () => open?.path ?? null,
    cueKeys: () => open?.cueKeys ?? [],
    expire() {
      expired = true;
      if (!open) return;
      const { path } = open;
      open = null;
      const restart = { source: 'page-restart', data: '', waitedMs: 0, number: lastNumber };
      pending = path ? { type: 'open-project', path, ...restart } : null;
    },
    async answer() {
      const asked = pending;
      if (!expired || asked?.type !== 'open-project') return { ok: true, command: asked };
      // The file is read again: with its old text, the next save would undo what was saved since.
      const file = await readProjectFile(asked.path);
      if (pending !== asked) return { ok: true, command: pending };
      if (!file.ok) return file;
      pending = { ...asked, data: file.data };
      expired = false;
      return { ok: true, command: pending };
    },
  };
}
