import assert from 'node:assert/strict';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import path from 'node:path';
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { crashAndLoadAgain } from '../support/crash';
import { makeMedia } from '../support/media';
import { processesOf } from '../support/processes';
import { startSoundDevice } from '../support/sound-device';
import { runMenu, startWithShow, withoutStopQuestion } from '../support/steps';
import { soundServer } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

test('a crashed workspace, loaded again, gets a new secret and its file as it is now', async (t) => {
  const show = path.join(temporaryFolder(), 'Premiere.tavl');
  const save = (name: string) =>
    writeFileSync(show, JSON.stringify({ cues: [{ type: 'Hold', number: '1', name }] }));
  save('As it was opened');
  const app = await startTavolen({ args: [show] });
  t.after(app.close);
  const workspace = await app.page('workspace');
  await workspace.locator('.cue-row', { hasText: 'As it was opened' }).waitFor();
  const browser = await workspace.context().newCDPSession(workspace);
  const handshakes: Record<string, string>[] = [];
  browser.on('Network.webSocketWillSendHandshakeRequest', ({ request }) => {
    handshakes.push(request.headers);
  });
  await browser.send('Network.enable');

  save('As it was saved since');
  const evaluate = await crashAndLoadAgain(workspace);
  await until('the show as it is now', () =>
    evaluate(`document.body?.textContent.includes('As it was saved since')`),
  );

  const [used] = handshakes;
  assert.ok(used);
  assert.equal(await answerTo(used), '');
  assert.equal(await answerTo({ ...used, 'Sec-WebSocket-Protocol': 'tavolen' }), '');
});

test('when the network process of the browser dies, the show goes on', soundServer, async (t) => {
  const device = await startSoundDevice();
  t.after(device.end);
  const file = await makeMedia({ type: 'wav', seconds: 60, sound: ['steady'] });
  const film = await makeMedia({ type: 'mp4', seconds: 60, picture: '#ff0000' });
  const userData = withoutStopQuestion();
  const [app, page] = await startWithShow(
    {
      cues: [
        { number: '1', type: 'Audio', file, duration: '01:00' },
        { number: '2', type: 'Video', file: film },
        { number: '3', type: 'Video', file: film },
      ],
    },
    { userData, environment: device.environment },
  );
  t.after(app.close);
  const recording = await device.record();
  const sounds = () =>
    recording
      .samples()
      .subarray(-4800)
      .some((sample) => sample !== 0);
  const go = async (number: number) => {
    await page.locator('#goBtn').click();
    const line = page.locator('#drawer > *', { hasText: `Starting cue ${number}` });
    await line.waitFor({ state: 'attached' });
  };
  await go(1);
  await until('the cue', sounds);
  await go(2);

  const network = processesOf(userData).find(({ command }) => /NetworkService/.test(command));
  process.kill(network?.id ?? assert.fail('There is no network process.'), 'SIGKILL');
  // On an output that was there before.
  await go(3);
  await runMenu(page, 'save');
  await page.locator('#drawer', { hasText: 'Saved show to' }).waitFor({ state: 'attached' });
  await until('the cue again', sounds);
  await page.keyboard.press('Escape');
  await until('silence', () => !sounds());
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
