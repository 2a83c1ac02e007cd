import type { Events, Handlers, PageLoad } from '../../bridge/operations';
import type { NamedDisplay, TestPattern, VideoReports, videoRequests } from '../../bridge/requests/video';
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
  tellWorkspace<R extends keyof VideoReports>(event: R, report: Events[R]): void;
  getRenderingDevice(): Promise<SettingsDocument['video']['renderingDevice']>;
}

/** Brings pictures and test patterns to the displays. */
export function createVideo(needs: VideoNeeds): Video {
  const { desktop, tellWorkspace } = needs;
  const cueOutputs = createOutputWindows(needs, {
    title: (route) => `Tavolen Video Output - ${route}`,
    staysBehind: false,
    onLost({ pictures }) {
      const error = 'The window of its video output was closed, or its page has crashed.';
      for (const id of pictures) tellWorkspace('video-output-error', { id, error });
    },
  });
  const patterns = createOutputWindows(needs, {
    title: () => 'Tavolen Test Pattern Output',
    // A pattern can be ended in the settings window alone.
    staysBehind: true,
  });

  async function isConnected(named: NamedDisplay): Promise<boolean> {
    return findNamedDisplay(named, await desktop.displays()) !== undefined;
  }

  async function logRenderingDevice(what: string, route: string): Promise<void> {
    console.log('[VIDEO][RENDERING_DEVICE]', what, route, await needs.getRenderingDevice());
  }

  function openCueOutput(name: string, display: NamedDisplay): Output {
    logRenderingDevice('video-cue', name);
    return cueOutputs.open(name, display);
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
        const { id, display, displayId } = message;
        const route = displayId || display;
        const output =
          cueOutputs.all().find(({ name }) => name === route) ?? openCueOutput(route, message);
        output.pictures.add(id);
        output.send('video-output-play', { ...message, src });
        if (!(await isConnected(message))) {
          throw new Error(`Video output route not found: ${display}`);
        }
        await output.opened;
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
          await findOutput(from, report)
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
