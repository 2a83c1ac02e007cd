import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Display, OutputWindowOptions } from '../../platform';
import { type DebuggingPipe, Gone, type Session } from '../browser/debugging-pipe';
import { createKeyboard } from '../keyboard/keyboard';
import { openOutputWindow } from './output-window';

test('an output whose page crashes while it opens is closed, so that the next film opens another', async () => {
  let end = () => {};
  const page = {
    send: () => Promise.reject(new Gone('Target crashed')),
    on: () => () => {},
    ended: new Promise<void>((resolve) => {
      end = resolve;
    }),
  } as unknown as Session;
  const browser = {
    send: async (command: string) => command === 'Target.closeTarget' && end(),
  } as unknown as DebuggingPipe;
  const display = { id: '1', bounds: { x: 0, y: 0, width: 1920, height: 1080 } } as Display;
  const options = {
    page: '/output.html',
    background: '#000000',
    findDisplay: ([first]) => first,
    onPlace: () => {},
    isIdle: () => false,
    beforePage: () => '',
  } as Partial<OutputWindowOptions> as OutputWindowOptions;
  const opening = openOutputWindow(
    browser,
    async () => [display],
    async () => ({ targetId: 'film', page, mark: '' }),
    options,
    createKeyboard(browser),
  );
  await assert.rejects(opening, /crashed/);
  await page.ended;
});
