import type { Events, Handlers, PageLoad } from '../../bridge/operations';
import type {
  NamedDisplay,
  TestPattern,
  VideoReports,
  videoRequests,
} from '../../bridge/requests/video';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { findNamedDisplay } from '../../morvane-core/video/named-display';
import type { PageWindowNeeds } from '../windows/page-window';
import { createOutputWindows, type Output } from './output-windows';
import { getVideoDisplaySummaries, normalizeVideoOutputSrc } from './routes';

type VideoChannel = (typeof videoRequests)[keyof typeof videoRequests]['channel'];

export interface Video {
  handlers: Pick<Handlers, VideoChannel | keyof VideoReports>;
  /** Outputs go with the page that asked for them. */
  pageGone(page: PageLoad): void;
  held: { closeVideoTestPatternWindows(): unknown; closeVideoOutputWindows(): unknown };
}

interface VideoNeeds extends Omit<PageWindowNeeds, 'onPageGone'> {
  tellWorkspace<R extends keyof VideoReports | 'video-output-waiting'>(
    event: R,
    report: Events[R],
  ): void;
  getRenderingDevice(): Promise<SettingsDocument['video']['renderingDevice']>;
}

/** Brings pictures and test patterns to the displays. */
export function createVideo(needs: VideoNeeds): Video {
  const { desktop, tellWorkspace } = needs;
  const cueOutputs = createOutputWindows(needs, {
    title: (route) => `Tavolen Video Output - ${route}`,
    staysBehind: false,
    isIdle: ({ pictures }) => ![...pictures.values()].includes(true),
    onWaiting: tellWaiting,
    onLost({ pictures }) {
      const error = 'The window of its video output was closed, or its page has crashed.';
      for (const id of pictures.keys()) tellWorkspace('video-output-error', { id, error });
    },
  });
  const patterns = createOutputWindows(needs, {
    title: () => 'Tavolen Test Pattern Output',
    // A pattern can be ended in the settings window alone.
    staysBehind: true,
    isIdle: () => false,
  });

  function tellWaiting({ name, isWaiting, pictures }: Output): void {
    const display = isWaiting ? name : null;
    tellWorkspace('video-output-waiting', { ids: [...pictures.keys()], display });
  }

  async function isConnected(named: NamedDisplay): Promise<boolean> {
    return findNamedDisplay(named, await desktop.displays()) !== undefined;
  }

  async function logRenderingDevice(what: string, route: string): Promise<void> {
    console.log('[VIDEO][RENDERING_DEVICE]', what, route, await needs.getRenderingDevice());
  }

  function getCueOutput({ display, displayId }: NamedDisplay): Output {
    const open = cueOutputs
      .all()
      .find((one) => one.display.display === display && one.display.displayId === displayId);
    if (open) return open;
    logRenderingDevice('video-cue', display);
    return cueOutputs.open(display, { display, displayId });
  }

  /** Hands an output's report to the workspace, unless its picture was stopped meanwhile. */
  function relay<R extends keyof VideoReports>(from: PageLoad, channel: R, report: Events[R]) {
    if (findOutput(from, report)) tellWorkspace(channel, report);
  }

  function findOutput(from: PageLoad, { id }: Events[keyof VideoReports]): Output | undefined {
    return cueOutputs.all().find((output) => output.shows(from) && output.pictures.has(id));
  }

  async function showPattern(pattern: TestPattern) {
    const { id, display } = pattern;
    const output = patterns.open(id, pattern);
    output.send('video-output-test-pattern', pattern);
    const which = { id, display };
    if (!(await isConnected(pattern))) {
      return { ok: false, skipped: true, ...which, reason: 'display-not-found' } as const;
    }
    logRenderingDevice('test-pattern', display);
    await output.show();
    return { ok: true, ...which } as const;
  }

  return {
    handlers: {
      'get-video-displays': async () => ({
        ok: true,
        displays: getVideoDisplaySummaries(await desktop.displays()),
      }),

      async 'video-output-play'(_from, message) {
        const src = normalizeVideoOutputSrc(message.src);
        if (!src) throw new Error('Its file lies where video outputs can’t reach it.');
        const output = getCueOutput(message);
        output.pictures.set(message.id, true);
        output.send('video-output-play', { ...message, src });
        await output.opened;
        if (output.isWaiting) tellWaiting(output);
        return { ok: true };
      },

      async 'video-output-command'(_from, command) {
        if (command.command === 'close') {
          await cueOutputs.close();
          return { ok: true };
        }
        for (const output of cueOutputs.all()) {
          const ids = command.ids.filter((id) => output.pictures.has(id));
          if (ids.length > 0) output.send('video-output-command', { ...command, ids });
          if (command.command === 'stop') for (const id of ids) output.pictures.delete(id);
        }
        return { ok: true };
      },

      async 'video-output-test-pattern'(_from, shown) {
        const closed = patterns.close();
        const results = await Promise.all(shown.map(showPattern));
        await closed;
        return { ok: true, results };
      },
      async 'video-output-test-pattern-update'(_from, shown) {
        for (const pattern of shown) {
          const output = patterns.all().find(({ name }) => name === pattern.id);
          output?.send('video-output-test-pattern', pattern);
        }
        return { ok: true };
      },
      async 'video-output-test-pattern-stop'() {
        await patterns.close();
        return { ok: true };
      },

      async 'video-output-status'(from, report) {
        // The workspace lets pictures begin together, so by then their windows have to be there. Where
        // the system refuses to show one, the cue plays on, and the next picture tries again.
        if (report.type === 'ready') {
          const output = findOutput(from, report);
          output?.pictures.set(report.id, report.hasPicture);
          await output
            ?.show()
            .catch((error) =>
              console.warn('The window of a video output could not be shown:', error),
            );
        }
        relay(from, 'video-output-status', report);
      },
      'video-output-error': (from, report) => relay(from, 'video-output-error', report),
      'video-output-ended': (from, report) => relay(from, 'video-output-ended', report),
    },

    pageGone({ kind }) {
      if (kind === 'workspace') cueOutputs.close();
      if (kind === 'settings') patterns.close();
    },

    held: {
      closeVideoTestPatternWindows: () => patterns.close(),
      closeVideoOutputWindows: () => cueOutputs.close(),
    },
  };
}
