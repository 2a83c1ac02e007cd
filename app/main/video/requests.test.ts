/*
 * Plays two pictures through the real request handlers on a faked desktop whose window can't be
 * shown, and checks that the workspace still hears that both are ready. The window counts as
 * loaded from the outset, so messages and attempts to show it go ahead at once.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PageLoad } from '../../bridge/operations';
import type { VideoPlay } from '../../bridge/requests/video';
import type { BridgeServer } from '../../bridge/server';
import type { Desktop, Display, OutputWindow, OutputWindowOptions } from '../../platform/platform';
import { createVideo } from './requests';

test('a picture begins although the system refuses to show its window', async (t) => {
  t.mock.method(console, 'warn', () => {});
  // The bridge admits this same page, and the test names it as the sender of the reports; a report
  // from a page that is not the output's would be dropped.
  const page = { id: 1, kind: 'output' } as PageLoad;
  const bridge = {
    admit: () => ({ page, script: '', revoke() {} }),
    push: () => true,
  } as Partial<BridgeServer> as BridgeServer;
  const window = {
    loaded: Promise.resolve(),
    closed: new Promise<void>(() => {}),
    // The refusal must end in a warning within the status handler: if it escaped, the report would
    // not be passed on.
    show: () => Promise.reject(new Error('Restore the window first.')),
    onPageGone: () => () => {},
  } as Partial<OutputWindow> as OutputWindow;
  const display = { id: 'hall' } as Display;
  const desktop = {
    displays: async () => [display],
    async createOutputWindow({ beforePage }: OutputWindowOptions) {
      beforePage();
      return window;
    },
  } as Partial<Desktop> as Desktop;

  const told: string[] = [];
  const { handlers } = createVideo({
    appFolder: '',
    desktop,
    bridge: () => bridge,
    tellWorkspace: (_event, report) => 'id' in report && told.push(report.id),
    getRenderingDevice: async () => 'automatic',
  });
  const status = {
    type: 'ready',
    currentTime: 0,
    duration: 1,
    hasPicture: true,
    isHeard: false,
  } as const;
  const layout = { width: 1920, height: 1080, zones: [], masks: [], layers: [] };
  // The second round shows that one refusal doesn't spoil the pictures that follow.
  for (const id of ['first', 'second']) {
    const play = { id, display: 'hall', src: 'file:///film.mp4', layout } as Partial<VideoPlay>;
    await handlers.playVideoOutput(page, play as VideoPlay);
    await handlers['video-output-status'](page, { ...status, id });
  }
  assert.deepEqual(told, ['first', 'second']);
});
