/*
 * Runs the network control against real UDP and TCP sockets on the loopback address. `start` wires
 * it to arrays: commands for the workspace land in `heard`, problems in `told`, and a peer plays
 * the other OSC program. The tests apply profiles, send from one side, and wait with `until` for
 * the effect on the other, since a sender of UDP never learns of arrival. The clock is the
 * system's, so timers of the code under test take their real time.
 */
import assert from 'node:assert/strict';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { type TestContext, test } from 'node:test';
import { freePorts, openOscPeer } from '../../../test/support/network';
import { loopbackNetwork } from '../../../test/support/systems';
import { until } from '../../../test/support/until';
import type { OscCommand } from '../../bridge/requests/network';
import { createSystemClock } from '../../morvane-core/clock';
import { defaultSettings } from '../../morvane-core/settings/defaults';
import { sanitizeNetworkProfiles } from '../../morvane-core/settings/network-profiles';
import { createNetworkControl } from './network-control';
import type { FindHost } from './osc-output';

async function start(t: TestContext, findHost?: FindHost) {
  const peer = await openOscPeer();
  const heard: OscCommand[] = [];
  const told: string[] = [];
  const network = createNetworkControl({
    clock: createSystemClock(),
    sendToWorkspace: (commands) => heard.push(...commands),
    tellProblems: (problems) => told.push(...problems),
    findHost,
  });
  const { control } = defaultSettings();
  // A status server opens when both this switch and the profile's own `remoteAccess` are on; the
  // tests then decide by profile.
  control.remote.enabled = true;
  const apply = async (...profiles: object[]) => {
    // The address comes first so that a profile can override it, as the one with an address
    // foreign to this machine does further down.
    const local = profiles.map((profile) => ({ localIp: '127.0.0.1', ...profile }));
    const reply = await network.apply({ profiles: sanitizeNetworkProfiles(local) }, control);
    return reply.profiles.map(({ state, message }) => `${state}: ${message}`);
  };
  // With no profile enabled, the last apply closes what is still open and schedules no further
  // look, so nothing of one test reaches into the next.
  t.after(async () => {
    peer.end();
    await apply({ enabled: false }, { enabled: false });
  });
  return { peer, heard, told, network, apply };
}

test('no message is lost while settings are applied, and two profiles can change places', async (t) => {
  const { peer, heard, apply } = await start(t);
  const [first = 0, second = 0] = await freePorts(2);
  const both = (one: number, other: number) =>
    apply(
      { id: 'a', osc: { inputPort: one } },
      { id: 'b', osc: { inputPort: other, send: true, outputPort: peer.port } },
    );
  await both(first, second);
  // Every tenth message is followed at once by an apply with the same ports, so datagrams arrive
  // while settings are being followed. Unchanged services keep their keys and stay open; an input
  // that was closed and opened again could miss some of the 300.
  for (let sent = 0; sent < 300; sent++) {
    peer.send(first, `/go/${sent}`);
    if (sent % 10 === 0) await both(first, second);
  }
  await until('all messages', () => heard.length === 300);

  // Each profile now wants the port that the other has open. This works because `follow` closes
  // whatever has to go before it opens anything; going profile by profile, the first would find
  // its new port still in use.
  const states = await both(second, first);
  assert.deepEqual(states, [
    `listening: Listening 127.0.0.1:${second}`,
    `listening: Listening 127.0.0.1:${first}`,
  ]);
  peer.send(first, '/after', 1, 'two', true);
  await until('the message', () => heard.length === 301);
  // Index 300 is the first message after the 300 above. It went to the port `first`, which now
  // belongs to `b`.
  const { profileId, address, args, remotePort } = heard[300] as OscCommand;
  assert.deepEqual([profileId, address, args], ['b', '/after', [1, 'two', true]]);
  assert.equal(remotePort, peer.port);

  // One that is cut off is answered, as far as the profile sends.
  peer.sendBytes(first, Buffer.from('/a\0\0,i\0\0\x01'));
  await until('the answer', () => peer.heard.length === 1);
  // The tag `i` promises four bytes from offset 8, but the datagram ends after 9, so
  // `decodeMessage` throws. The reply leaves through the output of `b`, the profile that received
  // the datagram.
  assert.match(String(peer.heard), /^\/morvane\/error\/invalid_command The OSC message ends/);
  assert.equal(heard.length, 301);
});

test('the status moves to another port while a silent client is connected', async (t) => {
  const { apply } = await start(t);
  const [osc = 0, port = 0, next = 0] = await freePorts(3);
  const serve = (port: number) =>
    apply({ osc: { inputPort: osc }, remoteAccess: { enabled: true, port } });
  await serve(port);
  // The connection may be cut when the server closes. Without a listener, an `error` event on the
  // socket would be thrown and fail the test.
  const silent = connect(port, '127.0.0.1').on('error', () => {});
  await once(silent, 'connect');
  // The client has sent no request and doesn't hang up. Were closing the old server to wait for
  // its connections to end, this apply would not resolve, and later ones would be stuck behind it
  // in the queue.
  await serve(next);

  const ask = async (path: string, method = 'GET') => {
    const reply = await fetch(`http://127.0.0.1:${next}${path}`, { method });
    return [reply.status, await reply.text()] as const;
  };
  const [code, status] = await ask('/status');
  // The message names the OSC input alone, because `placeOf` gives no place for a status server.
  assert.deepEqual([code, JSON.parse(status).message], [200, `Listening 127.0.0.1:${osc}`]);
  assert.deepEqual(await ask('/status?x'), [404, 'Tavolen Remote']);
  assert.deepEqual(await ask('/status', 'POST'), [404, 'Tavolen Remote']);
  // The changed `localIp` also drops the old address: `addressesOf` keeps open addresses only
  // while adapter and `localIp` are the same.
  const taken = await apply({ osc: { inputPort: osc }, localIp: '192.0.2.1' });
  assert.match(String(taken), /^error: .*EADDRNOTAVAIL/);
});

test('a port that another program has silences nothing else, and opens once it is free', async (t) => {
  const { peer, heard, network, apply } = await start(t);
  const [osc = 0, free = 0] = await freePorts(2);
  const other = await openOscPeer();
  const web = createServer().listen(0, '127.0.0.1');
  t.after(() => web.close());
  await once(web, 'listening');
  const taken = (web.address() as AddressInfo).port;
  // One TCP port and one UDP port are taken beforehand: `a` can't open its status server, `b`
  // can't open its input. The remaining services of both have to work all the same.
  const states = await apply(
    { id: 'a', osc: { inputPort: osc }, remoteAccess: { enabled: true, port: taken } },
    {
      id: 'b',
      osc: { inputPort: other.port, send: true, outputPort: peer.port },
      remoteAccess: { enabled: true, port: free },
    },
  );
  // `describeProfile` puts the faults first and what still works last, so an error state can end
  // with a listening place.
  assert.match(
    String(states[0]),
    new RegExp(`^error: Port ${taken} .*Listening 127.0.0.1:${osc}$`),
  );
  assert.match(String(states[1]), new RegExp(`^error: Port ${other.port} [^.]*EADDRINUSE`));
  peer.send(osc, '/go');
  await until('the message', () => heard.length === 1);
  assert.equal(await network.send('b', '/go', []), true);
  assert.equal((await fetch(`http://127.0.0.1:${free}/status`)).status, 200);

  other.end();
  const state = () => network.status().find(({ profileId }) => profileId === 'b')?.state;
  // Nothing is applied here. The timer of `keepFollowing` tries the missing input again after
  // three seconds, so this wait has to last longer than that.
  await until('the port', () => state() === 'listening');
  peer.send(other.port, '/go');
  await until('the next message', () => heard.length === 2);
});

test('messages to a name wait for its address, in their order, and say when there is none', async (t) => {
  let answer = (_address: string) => {};
  // Opening the output starts the lookup at once, so `answer` is the real resolver by the time
  // `apply` returns. Any host but `desk` fails to be found.
  const { peer, network, apply } = await start(t, (host) =>
    host === 'desk'
      ? new Promise((found) => {
          answer = found;
        })
      : Promise.reject(new Error('ENOTFOUND')),
  );
  const sendTo = (outputHost: string) =>
    apply({
      id: 'a',
      osc: { receive: false, send: true, outputHost, outputPort: peer.port },
    });
  await sendTo('desk');
  // These 100 wait in `send` for the first answer, which must come within two seconds; after that
  // they would reject for want of an address.
  const sending = Array.from({ length: 100 }, (_, i) => network.send('a', `/${i}`, []));
  answer('127.0.0.1');
  await Promise.all(sending);
  // The address is known by now, yet these still await the same promise, which keeps them behind
  // the first 100.
  for (let i = 100; i < 200; i++) network.broadcast(`/${i}`, []);
  await until('all messages', () => peer.heard.length === 200);
  assert.deepEqual(
    peer.heard,
    Array.from({ length: 200 }, (_, i) => `/${i}`),
  );

  await sendTo('nowhere');
  await assert.rejects(network.send('a', '/go', []), /^Error: Output host not found: nowhere$/);
  // `broadcast` counts the sends that succeeded, so a failed one gives 0 and no rejection. No
  // profile `b` is running, hence false.
  assert.deepEqual(
    [await network.broadcast('/go', []), await network.send('b', '/go', [])],
    [0, false],
  );
});

test('a message to the address of a network reaches its devices', loopbackNetwork, async (t) => {
  const { network, apply } = await start(t);
  const heard: string[] = [];
  const device = createSocket('udp4', (bytes) => heard.push(String(bytes))).bind(0);
  t.after(() => device.close());
  await once(device, 'listening');
  const osc = { receive: false, send: true, outputHost: '127.255.255.255' };
  await apply({ id: 'a', osc: { ...osc, outputPort: device.address().port } });
  // A refused broadcast would not show here, since the output ignores errors of the socket. Only
  // the arrival proves that `setBroadcast` took effect.
  await network.send('a', '/go', []);
  await until('the message', () => heard.length === 1);
});
