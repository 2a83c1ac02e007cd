import { errorText } from '../../morvane-core/error-text';
import { confirmTrace } from '../confirm-trace';
import type { Question } from '../cue-list';
import type { Needs } from '../services';
import { showProjectLoadingOverlay } from './loading-overlay';
import { emptyShow, readShow } from './read-show';
import type { Recovery } from './recovery';
import {
  keepShow,
  prepareFirstCues,
  type ReplaceNeeds,
  replaceShow,
  stopShow,
} from './replace-show';
import { buildShowSavePayload } from './show-payload';
import type { Agreement, ShowWork } from './show-work';

/**
 * The life of the open show as a file. What ends it asks before unsaved work is lost. Each answers
 * whether it was done; what went wrong stands in the log.
 */
export interface ShowFlows {
  newProject(): Promise<boolean>;
  openProject(): Promise<boolean>;
  /** Opens a show whose file was read. */
  loadProjectFromPayload(read: ReadFile, how: HowToLoad): Promise<boolean>;
  saveProject(): Promise<boolean>;
  saveAs(): Promise<boolean>;
  /** Returns to the start window. */
  requestMorvaneProjectClose(source: string): Promise<boolean>;
  /** Ends the application. */
  requestMorvaneExit(source: string): Promise<boolean>;
  /** The same as closing the project, when the operator closes the window. */
  answerCloseRequest(requestId: number): Promise<void>;
}

export interface ReadFile {
  /** Null for a show that was never saved. */
  path: string | null;
  data: string;
}

export interface HowToLoad {
  /** Who asked for it. */
  source: string;
  /** No file holds this state of the show. */
  unsaved?: true;
  /** The operator was asked already. */
  agreement?: Agreement;
}

type FlowNeeds = ReplaceNeeds & Needs<'cueList' | 'control' | 'video' | 'clock' | 'log'>;

export function createShowFlows(
  services: FlowNeeds,
  work: ShowWork,
  recovery: Recovery,
): ShowFlows {
  /** Counts the shows: a save isn't meant for the one that took the place of its own. */
  let openShow = 1;

  function failed(command: 'Open' | 'Save', line: string): false {
    services.log(line);
    services.cueList.setTemporaryStatusMessage(`${command} failed`, 3500);
    return false;
  }

  async function loadProjectFromPayload(
    { path, data }: ReadFile,
    { source, unsaved, agreement }: HowToLoad,
  ): Promise<boolean> {
    const { show, control, log } = services;
    const isRecovery = source === 'project.recovery';
    let uncover = () => {};
    const isLoaded = await work.leave(agreement ?? (await work.askToLeave(OPEN)), async () => {
      uncover = await showProjectLoadingOverlay(services, path);
      try {
        const reason = isRecovery ? 'project-recovery-open' : 'project-open';
        await replaceShow(services, readShow(data), { path, saved: !unsaved, reason, source });
        openShow += 1;
        return true;
      } catch (error) {
        return failed('Open', `${isRecovery ? 'Recovery p' : 'P'}arse error: ${errorText(error)}`);
      }
    });
    if (isLoaded) {
      control.emit('project.opened', {
        path: path ?? '',
        cueCount: show.active.cues.length,
        source,
      });
      log(isRecovery ? 'Recovered project data opened' : `Show loaded: ${path}`);
      await prepareFirstCues(services);
    }
    uncover();
    return isLoaded;
  }

  function saveTo(path: string, ofShow: number): Promise<boolean> {
    return work.inTurn(async () => {
      const { show, bridge, control, log } = services;
      if (ofShow !== openShow) return failed('Save', 'Save error: another show was opened');
      const { changes } = show.file;
      try {
        const data = buildShowSavePayload(services);
        const reply = await bridge.saveShow({ filePath: path, data });
        if (!reply.ok) throw new Error(reply.error || 'Unknown save error');
      } catch (error) {
        return failed('Save', `Save error: ${errorText(error)}`);
      }
      const isLatest = show.file.changes === changes;
      show.edit({ unsaved: false }, (write) =>
        write.file(isLatest ? { path, saved: true } : { path }),
      );
      control.emit('project.saved', { path, cueCount: show.active.cues.length });
      log(`Saved show to ${path}`);
      return true;
    });
  }

  async function saveAs(): Promise<boolean> {
    const { show, bridge, log } = services;
    const ofShow = openShow;
    const suggestion = show.file.path ? `${show.file.name}.tavl` : 'MyShow.tavl';
    const path = await work.once('saveAs', () => bridge.showSaveDialog(suggestion));
    if (path) return saveTo(path, ofShow);
    log('Save cancelled');
    return false;
  }

  /** Silences and leaves the show, then has the main process close the window. */
  function close(
    agreement: Agreement | null,
    reason: string,
    closeWindow: () => Promise<{ ok: boolean; error?: string }>,
  ): Promise<boolean> {
    return work.leave(agreement, async () => {
      const { show, settings, video, log } = services;
      const { path } = show.file;
      const uncover = await showProjectLoadingOverlay(services, path, 'Closing Project…');
      try {
        const { stopCuesOnProjectClose } = settings.flags;
        await stopShow(services, stopCuesOnProjectClose ? reason : `${reason}-engine-release`);
        await recovery.clear(path);
        video.closeVideoOutputScreen();
        const reply = await closeWindow();
        if (!reply.ok) throw new Error(reply.error || 'Unable to close project');
        return true;
      } catch (error) {
        keepShow(services);
        uncover();
        log(`Close Project error: ${errorText(error)}`);
        return false;
      }
    });
  }

  return {
    async newProject() {
      confirmTrace('New Project button clicked');
      const agreement = await work.once('new', () => work.askToLeave(NEW));
      const isNew = await work.leave(agreement, async () => {
        confirmTrace('New Project executing');
        const { show, settings, control, log } = services;
        const { path } = show.file;
        const closesVideo = settings.flags.stopCuesOnProjectClose;
        try {
          await replaceShow(services, emptyShow(), {
            path: null,
            saved: true,
            reason: closesVideo ? 'project-new' : 'project-new-engine-release',
            source: 'project.new',
            ...(!closesVideo && { closeVideo: false }),
          });
        } catch (error) {
          log(`New Project error: ${errorText(error)}`);
          return false;
        }
        openShow += 1;
        await recovery.clear(path);
        control.emit('project.new', { cueCount: 0 });
        log('New empty show created');
        return true;
      });
      if (isNew) prepareFirstCues(services);
      return isNew;
    },

    async openProject() {
      confirmTrace('Open Project button clicked');
      const chosen = await work.once('open', async () => {
        const agreement = await work.askToLeave(OPEN);
        if (!agreement) return null;
        confirmTrace('Open Project executing openShow');
        const read = await services.bridge.openShow();
        return read && { agreement, read };
      });
      if (!chosen) return false;
      const { agreement, read } = chosen;
      if ('error' in read) return failed('Open', `Open error: ${read.error}`);
      return loadProjectFromPayload(read, { source: 'toolbar', agreement });
    },

    loadProjectFromPayload,

    async saveProject() {
      const { path } = services.show.file;
      return path && !/\.mvane$/i.test(path) ? saveTo(path, openShow) : saveAs();
    },

    saveAs,

    async requestMorvaneProjectClose(source) {
      confirmTrace('Close Project command entered', { source });
      const agreement = await work.once('close', () => work.askToLeave(CLOSE));
      return close(agreement, 'project-close', () => services.bridge.closeProject());
    },

    async requestMorvaneExit(source) {
      confirmTrace('Exit command entered', { source });
      const summary = (stage: string) => services.watchdogLog('session-summary', { stage, source });
      const agreement = await work.once('exit', () => work.askToLeave({ action: 'exit' }));
      return work.leave(agreement, async () => {
        const { settings, transport, video, bridge, log } = services;
        summary('exit-requested');
        try {
          if (settings.flags.stopCuesOnExit) await stopShow(services, 'app-exit');
          else await transport.releaseAllNativeAudioPreparations('app-exit');
          summary('exit-approved-after-stop');
          video.closeVideoOutputScreen();
          const reply = await bridge.quitApp();
          if (!reply.ok) throw new Error(reply.error);
          return true;
        } catch (error) {
          keepShow(services);
          log(`Exit error: ${errorText(error)}`);
          return false;
        }
      });
    },

    async answerCloseRequest(requestId) {
      const { bridge } = services;
      confirmTrace('Renderer app-close-request received', { requestId });
      bridge.ackWindowCloseRequest(requestId);
      const isClosed = await close(await work.askToLeave(CLOSE), 'project-close-window', () => {
        confirmTrace('Renderer sending confirmWindowClose for project close', { requestId });
        return bridge.confirmWindowClose(requestId);
      });
      if (isClosed) return;
      confirmTrace('Renderer sending cancelWindowClose', { requestId });
      await bridge.cancelWindowClose(requestId);
    },
  };
}

function leaving(title: string, message: string): Question {
  const detail = 'Unsaved changes may be lost.';
  return { action: 'closeUnsavedProject', title, message, detail, confirmText: title };
}

const NEW = leaving(
  'New Project',
  'Create a new empty project and close the current unsaved project?',
);
const OPEN = leaving('Open Project', 'Open another project and close the current unsaved project?');
const CLOSE = leaving('Close Project', 'Close the current project and return to Home?');
