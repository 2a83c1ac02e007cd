import assert from 'node:assert/strict';
import { PassThrough } from 'node:stream';
import { test } from 'node:test';
import { Gone, openDebuggingPipe } from './debugging-pipe';

test('messages arrive whole, however the pipe cuts them, and commands end with their page', async () => {
  const fromBrowser = new PassThrough();
  const pipe = openDebuggingPipe(new PassThrough(), fromBrowser);
  const page = pipe.page('A');
  const titles: string[] = [];
  page.on('Page.javascriptDialogOpening', ({ message }) => titles.push(message));
  const version = pipe.send('Browser.getVersion');
  const refused = page.send('Page.enable');
  const crashed = page.send('Page.reload');
  const unanswered = page.send('Page.bringToFront');
  const answers = Promise.all([
    version,
    assert.rejects(refused, /Page.enable: No such page/),
    assert.rejects(crashed, Gone),
    assert.rejects(unanswered, Gone),
  ]);

  const messages = [
    { id: 1, result: { product: 'Größe' } },
    { method: 'Page.javascriptDialogOpening', params: { message: 'ö' }, sessionId: 'A' },
    { id: 2, error: { message: 'No such page' }, sessionId: 'A' },
    { id: 3, error: { message: 'Target crashed' }, sessionId: 'A' },
    { method: 'Target.detachedFromTarget', params: { sessionId: 'A' } },
  ];
  const bytes = Buffer.from(messages.map((message) => `${JSON.stringify(message)}\0`).join(''));
  for (let at = 0; at < bytes.length; at += 7) fromBrowser.write(bytes.subarray(at, at + 7));

  assert.deepEqual((await answers)[0], { product: 'Größe' });
  assert.deepEqual(titles, ['ö']);
  await page.ended;
});
