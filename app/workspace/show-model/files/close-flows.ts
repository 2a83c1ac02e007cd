import { errorText } from '../../../morvane-core/error-text';
import { confirmTrace } from '../../confirm-trace';
import type { Needs } from '../../services';
import type { Agreement, CloseFlows } from '..';
import type { ShowFollower } from '../recovery/recovery';
import { showProjectLoadingOverlay } from './loading-overlay';
import { keepShow, stopShow } from './replace-show';
import { leaving, type ShowWork } from './show-work';

const CLOSE = leaving('Close Project', 'Close the current project and return to Home?');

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

  return {
    async requestMorvaneProjectClose(source) {
      confirmTrace('Close Project command entered', { source });
      const agreement = await work.once('close', () => work.askToLeave(CLOSE));
      return close(agreement, 'project-close', () => services.bridge.closeProject());
    },

    async requestMorvaneExit(source) {
      confirmTrace('Exit command entered', { source });
      const summary = (stage: string) =>
        services.watchdogLog('session-summary', { stage, extra: { source } });
      const agreement = await work.once('exit', () => work.askToLeave({ action: 'exit' }));
      return work.leave(agreement, async () => {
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
