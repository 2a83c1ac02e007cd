/*
 * Takes the requests for cue pictures, commands and test patterns, and passes on what the output
 * pages report. Cue outputs and pattern outputs are two separate sets of windows. Pictures and
 * commands for cues go through one queue, so a command can't overtake the picture it is meant for.
 * Each output carries the record of its pictures, which decides who receives a command, whether a
 * report still counts and when the window comes in front.
 */
import type { Events, Handlers, PageLoad } from '../../bridge/operations';
import type {
  NamedDisplay,
  TestPattern,
  VideoCommand,
  VideoReports,
  videoRequests,
} from '../../bridge/requests/video';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { zonesOfPicture } from '../../morvane-core/video/layer-order';
import { findNamedDisplay, namesDisplay } from '../../morvane-core/video/named-display';
import type { Display } from '../../platform/platform';
import type { PageWindowNeeds } from '../windows/page-window';
import { createOutputWindows, type Output } from './output-windows';
import { addPicture, callAgain, readyPicture, without } from './pictures-on-output';
import { getVideoDisplaySummaries, normalizeVideoOutputSrc } from './routes';

const has = ({ pictures }: Output, id: string) => pictures.all.some((one) => one.id === id);

export interface Video {
  handlers: Pick<Handlers, keyof typeof videoRequests | keyof VideoReports>;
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
    // A picture that still loads counts as something to show; an output with nothing but songs is
    // idle.
    isIdle: ({ pictures }) => !pictures.all.some(({ isVisible }) => isVisible),
    onLost({ pictures }) {
      const error = 'The window of its video output was closed, or its page has crashed.';
      // The output has already left the set, so a relayed report would find no output; the
      // workspace is told directly.
      for (const { id } of pictures.all) tellWorkspace('video-output-error', { id, error });
    },
  });
  const patterns = createOutputWindows(needs, {
    title: () => 'Tavolen Test Pattern Output',
    // A pattern can be ended in the settings window alone.
    staysBehind: true,
    isIdle: () => false,
  });

  /** The latest picture or command. Resolves once it is with its output. */
  let last: Promise<unknown> = Promise.resolve();

  /**
   * Pictures and commands reach outputs in the order in which they came: for a picture the displays
   * have to be asked first.
   */
  function inOrder<Answer>(work: () => Answer | Promise<Answer>): Promise<Answer> {
    // `last` never rejects, so work runs even if the work before it failed. The failure reaches
    // only the caller, through `done`.
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  }

  // The promise of the closing travels inside an object. Returned bare, it would become part of
  // the queue's own promise and hold up whatever comes next.
  async function closeOutputs(): Promise<void> {
    // The next film doesn't wait until the windows of the closed outputs have gone.
    const { gone } = await inOrder(() => ({ gone: cueOutputs.close() }));
    await gone;
  }

  async function logRenderingDevice(what: string, route: string): Promise<void> {
    console.log('[VIDEO][RENDERING_DEVICE]', what, route, await needs.getRenderingDevice());
  }

  async function getCueOutput({ display, displayId }: NamedDisplay): Promise<Output> {
    // Callers pass whole messages; the output keeps only what names its display.
    const named = { display, displayId };
    const connected = await desktop.displays();
    const open = cueOutputs.findOn(named, connected);
    if (open) return open;
    // A display that is named but not connected still gets an output, which waits for it. The
    // request fails only if nothing names a display and none is found either.
    if (!namesDisplay(named) && !findNamedDisplay(named, connected)) {
      throw new Error(`Video output route not found: ${display}`);
    }
    logRenderingDevice('video-cue', display);
    return cueOutputs.open(display, named, connected);
  }

  // Never rejects: one caller doesn't wait for it, and the other has a report to pass on
  // afterwards.
  async function show(output: Output, isFirst: boolean): Promise<void> {
    await output
      .show(isFirst)
      .catch((error) => console.warn('The window of a video output could not be shown:', error));
  }

  function tell(command: VideoCommand): void {
    for (const output of cueOutputs.all()) {
      // This goes to all outputs and gives the called pictures the new start number. If start 3
      // calls for start 1 and a picture of 1 is seen here, its window comes in front, and a later
      // picture of start 3 is no longer the first.
      if (command.command === 'call-again') {
        output.send('video-output-command', command);
        const { pictures, isFirst } = callAgain(output.pictures, command);
        output.pictures = pictures;
        if (isFirst) show(output, true);
        continue;
      }
      // A film that was replaced has left its output, which has to know all the same when its cue ends.
      const isStop = command.command === 'stop';
      // With ids a and b, an output that holds only b gets just b, but a stop reaches it with
      // both.
      const ids = command.ids.filter((id) => isStop || has(output, id));
      if (ids.length > 0) output.send('video-output-command', { ...command, ids });
      // From here on, reports about these pictures are no longer passed on.
      if (isStop) for (const id of ids) output.pictures = without(output.pictures, id);
    }
  }

  /** Hands an output's report to the workspace, unless its picture was stopped meanwhile. */
  function relay<R extends keyof VideoReports>(from: PageLoad, channel: R, report: Events[R]) {
    if (findOutput(from, report)) tellWorkspace(channel, report);
  }

  // Both must hold: the page is the output's own, and the picture is still on it.
  function findOutput(from: PageLoad, { id }: Events[keyof VideoReports]): Output | undefined {
    return cueOutputs.all().find((output) => output.shows(from) && has(output, id));
  }

  async function showPattern(pattern: TestPattern, connected: readonly Display[]) {
    const { id, display } = pattern;
    const which = { id, display };
    // An output could wait for a display that isn't connected; a pattern is answered as skipped
    // instead.
    if (!findNamedDisplay(pattern, connected)) {
      return { ok: false, skipped: true, ...which, reason: 'display-not-found' } as const;
    }
    const output = patterns.open(id, pattern, connected);
    // Sent before the window is shown: both wait for the page to load and then run in this order,
    // so the pattern goes out first.
    output.send('video-output-test-pattern', pattern);
    logRenderingDevice('test-pattern', display);
    await output.show(true);
    return { ok: true, ...which } as const;
  }

  return {
    handlers: {
      getVideoDisplays: async () => ({
        ok: true,
        displays: getVideoDisplaySummaries(await desktop.displays()),
      }),

      async playVideoOutput(_from, message) {
        // Checked before the queue, so a file that can't be used neither opens an output nor
        // replaces a picture.
        const src = normalizeVideoOutputSrc(message.src);
        if (!src) throw new Error('Its file lies where video outputs can’t reach it.');
        const output = await inOrder(async () => {
          const chosen = await getCueOutput(message);
          const { id, start } = message;
          const isVisible = zonesOfPicture(message).length > 0;
          // Entered before the page is told, so that its reports find the picture. The same id
          // entered again starts over as not ready.
          chosen.pictures = addPicture(chosen.pictures, { id, start, isVisible });
          chosen.send('video-output-play', { ...message, src });
          return chosen;
        });
        // Waited for outside the queue, so a window that is slow to open doesn't hold up later
        // pictures and commands.
        await output.opened;
        return { ok: true };
      },

      async commandVideoOutput(_from, command) {
        // Closing takes its own place in the queue. Wrapped in `inOrder` as well, it would wait
        // for itself forever.
        if (command.command === 'close') await closeOutputs();
        else await inOrder(() => tell(command));
        return { ok: true };
      },

      async showVideoTestPattern(_from, shown) {
        // The old outputs leave the set at once, so those opened below aren't closed with them.
        // Their windows may take longer, and only the answer waits for that.
        const closed = patterns.close();
        const connected = await desktop.displays();
        const results = await Promise.all(shown.map((one) => showPattern(one, connected)));
        await closed;
        return { ok: true, results };
      },
      async updateVideoTestPattern(_from, shown) {
        for (const pattern of shown) {
          // The output's name is the pattern's id. A pattern that isn't open is passed over.
          const output = patterns.all().find(({ name }) => name === pattern.id);
          output?.send('video-output-test-pattern', pattern);
        }
        return { ok: true };
      },
      async stopVideoTestPattern() {
        await patterns.close();
        return { ok: true };
      },

      async 'video-output-status'(from, report) {
        // The workspace lets pictures begin together, so by then their windows have to be there. Where
        // the system refuses to show one, the cue plays on, and the next picture tries again.
        const output = findOutput(from, report);
        if (output && report.type === 'ready') {
          // With the latest start at 3, a visible picture of start 4 is first and raises it to 4.
          // If its file turns out to have no picture, it counts as start 0, and the latest stays
          // 3.
          const { pictures, isFirst } = readyPicture(output.pictures, report.id, report.hasPicture);
          output.pictures = pictures;
          await show(output, isFirst);
        }
        // Looks the output up again, because the picture may have been stopped while the window
        // was being shown.
        relay(from, 'video-output-status', report);
        if (output && report.type === 'replaced') {
          // Only after the relay, which would drop the report if the picture had already left.
          output.pictures = without(output.pictures, report.id);
        }
      },
      'video-output-error': (from, report) => relay(from, 'video-output-error', report),
      'video-output-ended': (from, report) => relay(from, 'video-output-ended', report),
    },

    pageGone({ kind }) {
      if (kind === 'workspace') closeOutputs();
      if (kind === 'settings') patterns.close();
    },

    held: {
      closeVideoTestPatternWindows: () => patterns.close(),
      // Closes at once what is open now, without taking a place in the queue.
      closeVideoOutputWindows: () => cueOutputs.close(),
    },
  };
}
