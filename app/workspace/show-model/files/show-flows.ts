/*
 * Makes the commands that put another show in place of the open one or write it to its file. A
 * show to be opened carries the time of its choice: `load` turns it away if something overtook it,
 * and otherwise replaces the show inside `work.leave`. Saves run one after another through
 * `work.inTurn`, and each compares the show it was given for with `openShow`, which `opened`
 * raises. Both kinds tell `snapshots` what happened. The commands return false when they were
 * declined, overtaken or failed, and true only when done.
 */
import { errorText } from '../../../morvane-core/error-text';
import { confirmTrace } from '../../confirm-trace';
import type { Needs } from '../../services';
import type { HowToLoad, ReadFile, ShowFlows } from '..';
import type { ShowFollower } from '../recovery/recovery';
import { showProjectLoadingOverlay } from './loading-overlay';
import { emptyShow, readShow } from './read-show';
import { type ReplaceNeeds, replaceShow } from './replace-show';
import { inSteps, sendInPieces } from './send-text';
import { showPayloadParts, writeCuesAhead } from './show-payload';
import { FAILURE_SHOWN_MS, type ShowWork } from './show-work';

export function createShowFlows(
  services: ReplaceNeeds &
    Needs<'bridge' | 'workspaceWindow' | 'control' | 'clock' | 'editInProgress'>,
  work: ShowWork,
  snapshots: ShowFollower,
): ShowFlows {
  /**
   * Counts the shows that were opened. By it a save notices that another show has taken the place
   * of its own.
   */
  let openShow = 1;
  /** The path of the open show if its file was missing already when the unsaved work was taken back. */
  let lostFile: string | null = null;
  /** Ends the message that something has failed, if it still stands there. */
  let forgetFailure = () => {};

  // Returns false so that a command can end with it in one statement. The next success calls
  // `forgetFailure` to take the message away.
  function failed(command: 'Open' | 'Save', line: string): false {
    services.log(line);
    forgetFailure = services.workspaceWindow.setTemporaryStatusMessage(
      `${command} failed`,
      FAILURE_SHOWN_MS,
    );
    return false;
  }

  /** Another show is open now. */
  async function opened(event: 'new' | 'opened' | 'recovered'): Promise<void> {
    // Raised before anything is awaited, so a save whose turn comes from here on already finds
    // that its show is gone.
    openShow += 1;
    lostFile = null;
    forgetFailure();
    // A file dialog that lies forgotten behind the window would take the next GO.
    const closed = services.bridge.closeAnyFileDialog();
    // The dialogs are asked to close before this wait and awaited after it, so they need not wait
    // for the snapshots.
    await snapshots.follow(event);
    await closed;
  }

  async function load(
    { path, data }: Pick<ReadFile, 'path' | 'data'>,
    chosenAt: number,
    { source, unsaved, hasLostFile, agreement }: HowToLoad,
  ): Promise<boolean> {
    const { show, control, log } = services;
    const since = work.overtakenBy(chosenAt);
    if (since) {
      log(`${path} came late and was not opened: ${since} meanwhile.`);
      return false;
    }
    // Noted before the question below, so that a show chosen earlier but still being read counts
    // as overtaken.
    work.chose(chosenAt);
    const isRecovery = source === 'project.recovery';
    let uncover = () => {};
    const isLoaded = await work.leave(
      agreement ?? (await work.askToLeave('Open Project')),
      async () => {
        uncover = await showProjectLoadingOverlay(services, path);
        try {
          const reason = isRecovery ? 'project-recovery-open' : 'project-open';
          const how = { path, saved: !unsaved, reason, source };
          // `readShow` throws before `replaceShow` is called, so bad data leaves the open show
          // untouched. `stored` comes inside an object because `await` would otherwise wait for
          // that promise, too, and hold up `opened`.
          const { stored } = await replaceShow(services, readShow(data), how);
          await opened(isRecovery ? 'recovered' : 'opened');
          if (hasLostFile) lostFile = path;
          else if (path) await services.bridge.rememberProject(path);
          await stored;
          return true;
        } catch (error) {
          const what = `${isRecovery ? 'Recovery parse' : 'Parse'} error`;
          return failed('Open', `${what}: ${errorText(error)}${path ? ` (${path})` : ''}`);
        }
      },
    );
    if (isLoaded) {
      control.emit('project.opened', {
        path: path ?? '',
        cueCount: show.visible.cues.length,
        source,
      });
      log(isRecovery ? 'Recovered project data opened' : `Show loaded: ${path}`);
    }
    // Runs after a failure as well, or the cover would stay. If the operator declined, it is still
    // the empty function.
    uncover();
    return isLoaded;
  }

  /** Saves into the chosen file, else into the show's own; answers null when it has none. */
  function save(ofShow: number, chosen?: string): Promise<boolean | null> {
    return work.inTurn(async () => {
      const { show, bridge, control, log } = services;
      if (ofShow !== openShow) return failed('Save', 'Save error: another show was opened');
      // The show's path is known only now: the piece of work before this one may have been a "Save
      // As".
      const path = chosen ?? ownFile(show.file.path, lostFile);
      if (!path) return null;
      services.editInProgress.store();
      let changes: number;
      try {
        await inSteps(services.clock, writeCuesAhead(show.lists));
        // Read after the pauses, in which edits may come, and with no wait before the text is put
        // together. Count and text thus belong to the same state.
        ({ changes } = show.file);
        // A text of 300,000 characters goes out in three pieces of 131,072, 131,072 and 37,856, at
        // 0, 131,072 and 262,144.
        await sendInPieces(showPayloadParts(services), (piece) =>
          bridge.saveShow({ ...piece, filePath: path }),
        );
      } catch (error) {
        // The show's file may be gone with its drive, or this was to be a copy, which isn't there.
        show.edit({ unsaved: false }, (write) => write.file({ saved: false }));
        work.noteSave(true);
        return failed('Save', `Save error: ${errorText(error)}`);
      }
      work.noteSave(false);
      lostFile = null;
      // If the count was 7 when the text was made and an edit raised it to 8 during the sending,
      // the show takes the path but stays unsaved.
      const isLatest = show.file.changes === changes;
      show.edit({ unsaved: false }, (write) =>
        write.file(isLatest ? { path, saved: true } : { path }),
      );
      forgetFailure();
      await snapshots.follow('saved');
      control.emit('project.saved', { path, cueCount: show.visible.cues.length });
      log(`Saved show to ${path}`);
      return true;
    });
  }

  async function saveAs(): Promise<boolean> {
    const { show, bridge, log } = services;
    // Noted before the dialog, since another show may be opened while it stands there; `save` then
    // refuses.
    const ofShow = openShow;
    const suggestion = show.file.path ? `${show.file.name}.tavl` : 'MyShow.tavl';
    // Undefined means that this command gave way to another, which needs no line in the log; null
    // means that the operator canceled.
    const path = await work.once('showSaveDialog', () => bridge.showSaveDialog(suggestion));
    if (path === undefined) return false;
    if (!path) {
      log('Save cancelled');
      return false;
    }
    if (typeof path === 'object') return failed('Save', `Save error: ${path.error}`);
    return (await save(ofShow, path)) === true;
  }

  return {
    async newProject() {
      confirmTrace('New Project button clicked');
      const agreement = await work.once('newProject', () => work.askToLeave('New Project'));
      if (!agreement) return false;
      work.chose(services.clock.now());
      const isNew = await work.leave(agreement, async () => {
        confirmTrace('New Project executing');
        const { settings, control, log } = services;
        const closesVideo = settings.document.playback.stopCuesOnProjectClose;
        try {
          const { stored } = await replaceShow(services, emptyShow(), {
            path: null,
            saved: true,
            reason: closesVideo ? 'project-new' : 'project-new-engine-release',
            source: 'project.new',
            ...(!closesVideo && { closeVideo: false }),
          });
          await opened('new');
          await stored;
        } catch (error) {
          log(`New Project error: ${errorText(error)}`);
          return false;
        }
        control.emit('project.new', { cueCount: 0 });
        log('New empty show created');
        return true;
      });
      return isNew;
    },

    async openProject() {
      confirmTrace('Open Project button clicked');
      // Question and dialog form one piece, so a second click during either does not start another
      // round.
      const chosen = await work.once('showOpenDialog', async () => {
        const agreement = await work.askToLeave('Open Project');
        if (!agreement) return null;
        confirmTrace('Open Project executing openShow');
        const path = await services.bridge.showOpenDialog();
        return path && { agreement, path };
      });
      if (!chosen) return false;
      const { agreement, path } = chosen;
      if (typeof path === 'object') return failed('Open', `Open error: ${path.error}`);
      // Taken before the file is read, so a slow drive counts as waiting, and whatever happens
      // during the reading is later than the choice.
      const chosenAt = services.clock.now();
      work.chose(chosenAt);
      const read = await services.bridge.openShow(path);
      if (!read) return false;
      if ('error' in read) return failed('Open', `Open error: ${read.error}`);
      return load(read, chosenAt, { source: 'toolbar', agreement });
    },

    // With the clock at 10,000 and a wait of 2000 ms, the show counts as chosen at 8000.
    loadProjectFromPayload: (read, how) => load(read, services.clock.now() - read.waitedMs, how),

    // Only null, for a show without a file of its own, leads to the dialog. A failed save gives
    // false, which `??` lets through.
    saveProject: async () => (await save(openShow)) ?? saveAs(),

    saveAs,
  };
}

/**
 * The file that Save writes. A file of the former program stays as it is, so Save asks for a name.
 */
function ownFile(path: string | null, lostFile: string | null): string | null {
  return path && path !== lostFile && !/\.mvane$/i.test(path) ? path : null;
}
