import assert from 'node:assert/strict';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import path from 'node:path';
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

test('a crashed workspace, loaded again, gets a new secret and its file as it is now', async (t) => {
  const show = path.join(temporaryFolder(), 'Premiere.tavl');
  writeFileSync(show, 'as it was opened');
  const app = await startTavolen({ args: [show] });
  t.after(app.close);
  const workspace = await app.page('workspace');
  const browser = await workspace.context().newCDPSession(workspace);
  const handshakes: Record<string, string>[] = [];
  browser.on('Network.webSocketWillSendHandshakeRequest', ({ request }) => {
    handshakes.push(request.headers);
  });
  await browser.send('Network.enable');

  writeFileSync(show, 'as it was saved since');
  const crashed = workspace.waitForEvent('crash');
  browser.send('Page.crash').catch(() => {});
  await crashed;
  // Playwright gives a crashed page up, so the rest goes past it.
  const evaluate = async (expression: string) => {
    const asked = browser.send('Runtime.evaluate', { expression, awaitPromise: true });
    return (await asked.catch(() => undefined))?.result.value;
  };
  await until('the button that loads it again', () =>
    evaluate(`document.querySelector('button')?.dispatchEvent(new Event('click'))`),
  );
  await until('the show as it is now', async () => {
    const data = await evaluate(
      'globalThis.PageBridge?.getStartupCommand().then(({ command }) => command?.data)',
    );
    return data === 'as it was saved since';
  });

  const [used] = handshakes;
  assert.ok(used);
  assert.equal(await answerTo(used), '');
  assert.equal(await answerTo({ ...used, 'Sec-WebSocket-Protocol': 'tavolen' }), '');
});

/** What somebody hears who sends these headers to the host that they name. */
async function answerTo(headers: Record<string, string>): Promise<string> {
  const [host, port] = (headers.Host ?? '').split(':');
  const socket = connect(Number(port), host);
  let answer = '';
  socket.on('data', (data) => {
    answer += data;
  });
  socket.on('error', () => {});
  const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}`);
  socket.write(`GET / HTTP/1.1\r\n${lines.join('\r\n')}\r\n\r\n`);
  await once(socket, 'close');
  return answer;
}
