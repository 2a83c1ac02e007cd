import { errorText } from '../../../morvane-core/error-text';
import { confirmTrace } from '../../confirm-trace';
import type { Needs } from '../../services';
import type { CloseFlows } from '..';
import type { ShowFollower } from '../recovery/recovery';
import { showProjectLoadingOverlay } from './loading-overlay';
import { keepShow, stopShow } from './replace-show';
import type { ShowWork } from './show-work';

export function createCloseFlows(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'log'
    | 'watchdogLog'
    | 'settings'
    | 'show'
    | 'playback'
    | 'transport'
    | 'mixer'
    | 'video'
  >,
  work: ShowWork,
  snapshots: ShowFollower,
): CloseFlows {
  /** The flow that ends the workspace now, from its question on. */
  let ending: Promise<boolean> | null = null;

  /**
   * Runs a flow that ends the workspace, unless one runs already: the answer to the question of
   * that one counts for both.
   */
  function end(flow: () => Promise<boolean>): Promise<boolean> {
    ending ??= flow().finally(() => {
      ending = null;
    });
    return ending;
  }

  /** Asks, silences and leaves the show, then has the main process close the window. */
  async function close(
    reason: string,
    closeWindow: () => Promise<{ ok: boolean; error?: string }>,
  ): Promise<boolean> {
    return work.leave(await work.askToLeave('Close Project'), async () => {
      const { show, settings, video, log } = services;
      const { path } = show.file;
      const uncover = await showProjectLoadingOverlay(services, path, 'Closing Project…');
      try {
        const { stopCuesOnProjectClose } = settings.document.playback;
        await stopShow(services, stopCuesOnProjectClose ? reason : `${reason}-engine-release`);
        await snapshots.follow('closed');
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

  async function exit(source: string): Promise<boolean> {
    const summary = (stage: string) =>
      services.watchdogLog('session-summary', { stage, extra: { source } });
    return work.leave(await work.askToLeave('Exit'), async () => {
      const { settings, transport, video, bridge, log } = services;
      summary('exit-requested');
      try {
        if (settings.document.playback.stopCuesOnExit) await stopShow(services, 'app-exit');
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
  }

  return {
    requestMorvaneProjectClose(source) {
      confirmTrace('Close Project command entered', { source });
      return end(() => close('project-close', () => services.bridge.closeProject()));
    },

    requestMorvaneExit(source) {
      confirmTrace('Exit command entered', { source });
      return end(() => exit(source));
    },

    async answerCloseRequest(requestId) {
      const { bridge } = services;
      confirmTrace('Renderer app-close-request received', { requestId });
      bridge.ackWindowCloseRequest(requestId);
      const isClosed = await end(() =>
        close('project-close-window', () => {
          confirmTrace('Renderer sending confirmWindowClose for project close', { requestId });
          return bridge.confirmWindowClose(requestId);
        }),
      );
      if (isClosed) return;
      confirmTrace('Renderer sending cancelWindowClose', { requestId });
      await bridge.cancelWindowClose(requestId);
    },
  };
}
