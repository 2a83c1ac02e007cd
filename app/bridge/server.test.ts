/*
 * Starts a bridge server for each test and talks to it over loopback, either with raw TCP sockets
 * or as a page would, with a `ws` socket under `connectWire` and `createPageBridge`. A page finds
 * its way in by running the script of its admission, which here just returns the admission's data.
 * Handlers given by a test run on the server's side, and what they return, push or throw is
 * compared with what the page's side gets.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { connect } from 'node:net';
import test, { type TestContext } from 'node:test';
import { runInNewContext } from 'node:vm';
import { WebSocket as Socket } from 'ws';
import type { Handlers } from './operations';
import { createPageBridge } from './page-bridge';
import { connectWire } from './page-wire';
import { type Admission, startBridgeServer } from './server';

interface Way {
  address: string;
  protocols: [string, string];
}

/** The server with pages that only tell their way to it. */
async function startServer(t: TestContext, handlers: Partial<Handlers> = {}) {
  t.mock.method(console, 'warn', () => {});
  // This text becomes the body of the function in `Admission.script`, so calling that function
  // returns its `admission` constant. The cast lets a test give only the handlers that it needs.
  const server = await startBridgeServer(handlers as Handlers, 'return admission;');
  t.after(() => server.end());
  return server;
}

/**
 * The script is a function expression: running it yields the function, and the second call passes
 * an empty `desktop`.
 */
const wayOf = ({ script }: Admission): Way => runInNewContext(script)({});

const desktop = { pathOf: () => '', holdKeys: () => () => {} };

/**
 * The wire gets the same socket however often it asks for one, so a page made here can't connect
 * anew. Tests of that bring their own `connectWire` callback.
 */
function connectPage(admission: Admission) {
  const { address, protocols } = wayOf(admission);
  const socket = new Socket(address, protocols, { origin: 'file://' });
  const wire = connectWire(() => socket as unknown as WebSocket);
  return { socket, wire, bridge: createPageBridge(wire, desktop) };
}

test('only an admitted page gets an answer, and only once', async (t) => {
  const server = await startServer(t);
  const { address, protocols } = wayOf(server.admit('start'));
  const { host, port } = new URL(address);

  // Writes the request by hand, so that any header can be wrong. A change replaces the header of
  // its name, and null leaves it out.
  const knock = (changes: Record<string, string | null>) => {
    const headers = {
      Host: host,
      Origin: 'file://',
      Connection: 'Upgrade',
      Upgrade: 'websocket',
      'Sec-WebSocket-Version': '13',
      'Sec-WebSocket-Key': 'dGhlIHNhbXBsZSBub25jZQ==',
      'Sec-WebSocket-Protocol': protocols.join(', '),
      ...changes,
    };
    const lines = Object.entries(headers).map(([name, value]) => value && `${name}: ${value}`);
    // The two empty strings at the end make the blank line that closes an HTTP head.
    return ['GET / HTTP/1.1', ...lines.filter(Boolean), '', ''].join('\r\n');
  };
  const strangers = {
    'no secret': knock({ 'Sec-WebSocket-Protocol': null }),
    'wrong secret': knock({ 'Sec-WebSocket-Protocol': `tavolen, ${'0'.repeat(64)}` }),
    'web page': knock({ Origin: 'http://example.org' }),
    'no origin': knock({ Origin: null }),
    'other host': knock({ Host: `localhost:${port}` }),
    'no host': knock({ Host: null }),
    'no socket': knock({ Upgrade: null, Connection: 'close' }),
    'not HTTP': 'hello\r\n\r\n',
  };
  for (const [name, request] of Object.entries(strangers)) {
    // Even an HTTP error would be an answer. The empty text means that the connection was cut
    // without a byte.
    assert.equal(await answerTo(Number(port), request), '', name);
  }

  // Several strangers showed the right secret with another header wrong. That this page still gets
  // in proves that they didn't use it up.
  const page = connect(Number(port), '127.0.0.1');
  page.write(knock({}));
  assert.match(String((await once(page, 'data'))[0]), /^HTTP\/1.1 101/);
  // The first page is still connected here, so the same request fails because its secret is spent.
  assert.equal(await answerTo(Number(port), knock({})), '', 'used secret');
  page.destroy();
});

/** All that comes back until the connection is cut. */
async function answerTo(port: number, request: string): Promise<string> {
  const socket = connect(port, '127.0.0.1');
  let answer = '';
  socket.on('data', (data) => {
    answer += data;
  });
  socket.on('error', () => {});
  socket.write(request);
  // Ends only when the connection does: a server that kept it open would leave the test waiting.
  await once(socket, 'close');
  return answer;
}

test('a page whose first connections fail gets its answers over the next one', async (t) => {
  const server = await startServer(t, { setWindowTitle: () => ({ ok: true }) });
  const { address, protocols } = wayOf(server.admit('workspace'));
  const nobody = 'ws://127.0.0.1:1';
  // One address is taken for each attempt: the first two go to a port where nobody should listen,
  // the third to the server. A fourth attempt fails the test.
  const addresses = [nobody, nobody, address];
  const wire = connectWire(() => {
    const socket = new Socket(addresses.shift() ?? assert.fail(), protocols, { origin: 'file://' });
    // An emitter throws an 'error' that has no listener, and a refused connection emits one.
    socket.on('error', () => {});
    return socket as unknown as WebSocket;
  });
  const { setWindowTitle } = createPageBridge(wire, desktop);
  assert.deepEqual(await setWindowTitle('Gala'), { ok: true });
});

test('silent strangers neither stay nor keep a page out', async (t) => {
  const server = await startServer(t, { setWindowTitle: () => ({ ok: true }) });
  const admission = server.admit('workspace');
  const port = Number(new URL(wayOf(admission).address).port);
  const strangers = Array.from({ length: 300 }, () => connect(port, '127.0.0.1'));
  // Listens for the end before waiting for the connections, so that an early cut isn't missed.
  const left = strangers.map((socket) => {
    socket.on('error', () => {});
    return once(socket, 'close');
  });
  // A socket that has connected already gives false, which `Promise.all` takes as done; its
  // 'connect' wouldn't come again.
  await Promise.all(strangers.map((socket) => socket.connecting && once(socket, 'connect')));
  const { bridge } = connectPage(admission);
  assert.deepEqual(await bridge.setWindowTitle('Gala'), { ok: true });
  // Nothing here closes these sockets, so this waits for the server to do it. The page must still
  // be served afterwards.
  await Promise.all(left);
  assert.deepEqual(await bridge.setWindowTitle('Gala'), { ok: true });
});

test('a page hears what was pushed before a reply before it, and what came before it connected', async (t) => {
  const server = await startServer(t, {
    async broadcastLocale(from, locale) {
      // Lets the handler return its promise first, so the push happens while the request is under
      // way.
      await null;
      server.push(from, 'i18n:locale-changed', locale);
      return { ok: true, locale };
    },
  });
  const admission = server.admit('workspace');
  // No socket exists yet, so the server's side has to keep this event until the page connects.
  server.push(admission.page, 'i18n:locale-changed', 'fil');

  const { bridge } = connectPage(admission);
  const heard: unknown[] = [];
  bridge.onLocaleChanged((locale) => heard.push(locale));
  heard.push(await bridge.broadcastLocale('ar'));
  // 'fil' was kept from before the connection, 'ar' was pushed by the handler, and the reply comes
  // last although it belongs to the same request.
  assert.deepEqual(heard, ['fil', 'ar', { ok: true, locale: 'ar' }]);
});

test('every request gets its reply, whatever goes wrong', async (t) => {
  const server = await startServer(t, {
    setWindowTitle: (_from, title) => ({ ok: true, title }),
    saveShow: () => Promise.reject(new Error('The disk is full.')),
    midiListInputs: () => {
      throw new Error('No sequencer.');
    },
  });
  const { bridge, wire, socket } = connectPage(server.admit('workspace'));
  // Asked before the failing requests but awaited after them: their failures mustn't cost it its
  // reply.
  const titled = bridge.setWindowTitle('Gala');
  const failed = await Promise.all([
    bridge.saveShow({ filePath: 'a', data: '', at: 0, length: 0 }),
    bridge.midiListInputs(),
    wire.request('constructor', []),
  ]);
  // A rejection and an unknown name become failed results, while the list request, whose handler
  // throws, gets an empty list. 'constructor' is asked for because every plain object inherits
  // something of that name.
  assert.deepEqual(failed, [
    { ok: false, error: 'The disk is full.' },
    [],
    { ok: false, error: "This window can't ask for constructor." },
  ]);
  assert.deepEqual(await titled, { ok: true, title: 'Gala' });

  // This is no valid JSON. The socket is open by now, as replies have come over it; before that,
  // `send` would throw.
  socket.send('[half a mess');
  assert.equal((await bridge.setWindowTitle('Gala')).ok, true);
});

test('what is on its way when a connection breaks arrives once, in its order', async (t) => {
  const asked: string[] = [];
  const server = await startServer(t, {
    setWindowTitle(from, title) {
      asked.push(title);
      server.push(from, 'i18n:locale-changed', title);
      return { ok: true, title };
    },
  });
  const sockets: Socket[] = [];
  const connectBy = ({ address, protocols }: Way) => {
    const socket = new Socket(address, protocols, { origin: 'file://' });
    sockets.push(socket);
    return socket as unknown as WebSocket;
  };
  // `wire` is declared below, because it needs this admission first. The callback may use it since
  // it runs only after a connection was lost.
  const admission = server.admit('workspace', (anew) =>
    wire.goOnOver(() => connectBy(JSON.parse(anew))),
  );
  const wire = connectWire(() => connectBy(wayOf(admission)));
  const bridge = createPageBridge(wire, desktop);
  const heard: string[] = [];
  bridge.onLocaleChanged((title) => heard.push(title));

  const titles = Array.from({ length: 300 }, (_, n) => String(n));
  const replies: Promise<unknown>[] = [];
  // Nothing waits for a reply in this loop. The newest socket is cut after titles 49, 99 and so on
  // up to 299, six times in all, and each seventh title lets the event loop run so that messages
  // can move.
  for (const title of titles) {
    replies.push(bridge.setWindowTitle(title));
    // Some are still in the page then, some in the main process, and some on their way back.
    if (Number(title) % 50 === 49) sockets.at(-1)?.terminate();
    if (Number(title) % 7 === 0) await new Promise(setImmediate);
  }
  assert.deepEqual(
    await Promise.all(replies),
    titles.map((title) => ({ ok: true, title })),
  );
  // Without at least three further connections the test would have passed without trying what it
  // is for.
  assert.ok(sockets.length > 3);
  // A lost title would make a list shorter, a repeated one longer, and a late one would stand in
  // the wrong place.
  assert.deepEqual([asked, heard], [titles, titles]);
});

test('a video output can only report', async (t) => {
  const reports: unknown[] = [];
  const server = await startServer(t, {
    'video-output-ended': (_from, report) => reports.push(report),
    saveShow: () => assert.fail(),
  });
  const output = connectPage(server.admit('output'));
  // The reply comes after the handler has run, so the report is in the list by the time it is
  // compared.
  await output.wire.request('video-output-ended', [{ id: 'video-1' }]);
  const refused = await output.bridge.saveShow({ filePath: 'a', data: '', at: 0, length: 0 });
  assert.equal(refused.ok, false);
  assert.deepEqual(reports, [{ id: 'video-1' }]);
});

test('a page that has lost its connection gets failures, and no more events', async (t) => {
  // This promise never settles, so the request is still open when the admission is revoked.
  const server = await startServer(t, { saveShow: () => new Promise(() => {}) });
  const admission = server.admit('workspace');
  const { bridge, socket } = connectPage(admission);
  await once(socket, 'open');
  const underWay = bridge.saveShow({ filePath: 'a', data: '', at: 0, length: 0 });
  admission.revoke();

  // One request was under way when the connection ended, the other is made afterwards. Both must
  // settle rather than wait forever.
  for (const reply of [await underWay, await bridge.quitApp()]) {
    // A success, or a failure without a text, becomes '' and so doesn't match either.
    assert.match(reply.ok ? '' : (reply.error ?? ''), /connection .* is lost/);
  }
  // `revoke` took the page out of the server's connections, and `push` answers false for a page it
  // doesn't find there.
  assert.equal(server.push(admission.page, 'menu-action', 'audio'), false);
});
