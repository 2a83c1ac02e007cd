/*
 * Plugs in network adapters one after another while a show is open and checks that a GO sent over
 * UDP arrives at each new address. Every GO starts one more long cue, so the count of running
 * cards tells whether it was heard. The last one goes to the first address again, to show that
 * later networks have not displaced it.
 */
import assert from 'node:assert/strict';
import { createSocket } from 'node:dgram';
import { test } from 'node:test';
import { encodeMessage } from '../../app/main/network-control/osc-codec';
import { enterOwnNetwork, ownNetwork } from '../support/own-network';
import { startWithShow } from '../support/steps';
import { until } from '../support/until';

test(
  'devices are heard in networks that come while the show is open, and in the first one',
  ownNetwork,
  async (t) => {
    const plugIn = enterOwnNetwork('lan', 'stage', 'vpn');
    // One adapter has its address before the application starts. The other two get theirs only
    // later.
    plugIn('vpn', '10.8.0.2');
    const cues = ['1', '2', '3', '4', '5'].map((number) => ({
      number,
      type: 'Hold',
      duration: '10:00',
    }));
    const profiles = [
      { id: 'net' },
      { id: 'fixed', localIp: '192.168.2.9' },
      // A router has given it another address since.
      { id: 'chosen', adapterId: 'stage|192.168.2.7' },
    ];
    const [app, page] = await startWithShow({ cues, projectSettings: { network: { profiles } } });
    t.after(app.close);
    const desk = createSocket('udp4');
    t.after(() => desk.close());
    const running = () => page.locator('.running-cue-card').count();
    let expected = 0;
    // The counter serves as the cue number and as the number of cards awaited. UDP reports no
    // loss, and a message may come before the application listens, so each try sends the same one
    // again.
    const go = async (address: string, port: number) => {
      expected += 1;
      await until(`GO at ${address}`, async () => {
        desk.send(encodeMessage(`/tavolen/go_cue/${expected}`), port, address);
        return (await running()) === expected;
      });
    };

    // Network 3 is the third profile, whose adapter has no address yet.
    const missing = 'Network "Network 3": The network adapter "stage" is missing';
    await page.locator('#drawer > *', { hasText: missing }).waitFor({ state: 'attached' });
    await go('10.8.0.2', 8000);
    plugIn('lan', '192.168.1.2');
    await go('192.168.1.2', 8000);
    plugIn('stage', '192.168.2.9');
    await go('192.168.2.9', 8001);
    // Two profiles point at this adapter, one by address and one by name, so the same address is
    // tried on a second port.
    await go('192.168.2.9', 8002);
    await go('10.8.0.2', 8000);
    assert.equal(await running(), 5);
  },
);
