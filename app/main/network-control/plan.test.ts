import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultSettings } from '../../morvane-core/settings/defaults';
import { sanitizeNetworkProfiles } from '../../morvane-core/settings/network-profiles';
import { isAllowed, resolveBind } from './addresses';
import { planProfiles } from './plan';

const adapters = [
  { id: 'wan|203.0.113.9', name: 'wan', address: '203.0.113.9', netmask: '', mac: '' },
  { id: 'lan|192.168.1.2', name: 'lan', address: '192.168.1.2', netmask: '', mac: '' },
];

test('a profile listens on one address of the machine', () => {
  const cases: [adapterId: string, localIp: string, address: string][] = [
    ['automatic', 'auto', '192.168.1.2'],
    ['automatic', 'Auto Detect', '192.168.1.2'],
    ['automatic', '127.0.0.1', '127.0.0.1'],
    ['wan', '127.0.0.1', '203.0.113.9'],
    ['wan|203.0.113.9', 'auto', '203.0.113.9'],
    ['unplugged', '10.0.0.5', '10.0.0.5'],
  ];
  for (const [adapterId, localIp, address] of cases) {
    assert.equal(resolveBind({ adapterId, localIp }, adapters), address, adapterId + localIp);
  }
  assert.equal(resolveBind({ adapterId: 'automatic', localIp: 'auto' }, []), '0.0.0.0');
});

test('the policy of a profile says who is listened to', () => {
  const allows = (mode: 'local-network' | 'trusted' | 'manual', sender: string) =>
    isAllowed({ mode, manualAllowList: ['203.0.113.5'], trustedDeviceIds: [] }, sender);
  for (const mode of ['local-network', 'trusted'] as const) {
    for (const sender of ['127.0.0.1', '10.1.2.3', '192.168.1.20', '172.31.0.1', '::ffff:10.0.0.1'])
      assert.ok(allows(mode, sender), sender);
    for (const sender of ['203.0.113.5', '172.32.0.1', '100.1.2.3', '127.0.0.11', '::1'])
      assert.ok(!allows(mode, sender), sender);
  }
  assert.deepEqual([allows('manual', '203.0.113.5'), allows('manual', '127.0.0.1')], [true, false]);
});

test('of two profiles that would listen in one place the second says so', () => {
  const profiles = sanitizeNetworkProfiles([
    {},
    { osc: { inputPort: 8000, send: true }, discovery: { enabled: true } },
    { enabled: false },
  ]);
  const { control } = defaultSettings();
  const outcome = () =>
    planProfiles(profiles, control, adapters).map(({ state, message, services }) => [
      state,
      message,
      ...services.map(({ kind }) => kind),
    ]);
  assert.deepEqual(outcome(), [
    ['listening', 'Listening 192.168.1.2:8000', 'osc-input'],
    ['error', 'Port 8000 is already used by "Main Network"'],
    ['disabled', 'Disabled'],
  ]);
  control.osc.receive = false;
  assert.deepEqual(outcome().slice(0, 2), [
    ['listening', 'Ready'],
    ['listening', 'Ready', 'osc-output', 'beacon'],
  ]);
});
