import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import { startTavolen } from '../support/app';
import { showFigure } from './figures';

/** 30 s of stereo sound at 48 kHz. */
const SAMPLES = 30 * 48_000 * 2;

// What a bare socket does: texts come back, of bytes only their number.
const echo = new WebSocketServer({ host: '127.0.0.1', port: 0, maxPayload: 0 });
echo.on('connection', (socket) =>
  socket.on('message', (data: Buffer, isBinary) =>
    socket.send(isBinary ? String(data.length) : data.toString()),
  ),
);
await once(echo, 'listening');

const app = await startTavolen();
const page = await app.page('start');
const bare = await page.evaluateHandle(
  async (port) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}`);
    await new Promise((resolve) => socket.addEventListener('open', resolve));
    return (message: string | Float32Array<ArrayBuffer>) =>
      new Promise((resolve) => {
        socket.addEventListener('message', resolve, { once: true });
        socket.send(message);
      });
  },
  (echo.address() as AddressInfo).port,
);

await showFigure({
  name: 'getStartupCommand, beside an echo on a bare socket',
  atMost: 1.5,
  measure: () =>
    page.evaluate(async (bare) => {
      const times = { bridge: 0, bare: 0 };
      for (let i = 0; i < 300; i++) {
        const begin = performance.now();
        await PageBridge.getStartupCommand();
        const between = performance.now();
        await bare('["get-startup-command",[]]');
        times.bridge += between - begin;
        times.bare += performance.now() - between;
      }
      return times.bridge / times.bare;
    }, bare),
});

await showFigure({
  name: '30 s of sound to the main process, beside its bare bytes',
  atMost: 1.3,
  measure: () =>
    page.evaluate(
      async ([bare, samples]) => {
        const pcm = new Float32Array(samples).fill(0.5);
        const times = { bridge: 0, bare: 0 };
        // In both orders: whoever comes first warms up the other.
        for (const way of ['bridge', 'bare', 'bare', 'bridge'] as const) {
          const begin = performance.now();
          if (way === 'bare') await bare(pcm);
          else await PageBridge.nativePlaybackAppendPcmBuffer(pcm, 48_000, 2, samples / 2);
          times[way] += performance.now() - begin;
        }
        return times.bridge / times.bare;
      },
      [bare, SAMPLES] as const,
    ),
});

await app.close();
echo.close();
for (const client of echo.clients) client.terminate();
