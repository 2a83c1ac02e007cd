/*
 * Checks, without opening a socket, how profiles turn into addresses, services and messages. The
 * adapters are a fixed list, and `planProfiles` gets what is already open as an argument, so a
 * moment in the life of a running show can be set up as plain data.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultSettings } from '../../morvane-core/settings/defaults';
import { sanitizeNetworkProfiles } from '../../morvane-core/settings/network-profiles';
import { isAllowed, resolveBind } from './addresses';
import { describeProfile, planProfiles } from './plan';

/**
 * The public address stands first, so an automatic choice that merely took the first adapter would
 * be noticed. `lan` has two addresses, which tests the choice within one adapter.
 */
const adapters = [
  { id: 'wan|203.0.113.9', name: 'wan', address: '203.0.113.9', netmask: '', mac: '' },
  { id: 'lan|192.168.1.2', name: 'lan', address: '192.168.1.2', netmask: '', mac: '' },
  { id: 'lan|10.0.0.7', name: 'lan', address: '10.0.0.7', netmask: '', mac: '' },
];

test('a profile listens on one address of the machine', () => {
  // `localIp` counts only while the adapter is automatic. An id whose address has changed falls
  // back to an address of the adapter with that name; when the name is gone the result is null,
  // even if another adapter has the address.
  const cases: [adapterId: string, localIp: string, address: string | null][] = [
    ['automatic', 'auto', '192.168.1.2'],
    ['automatic', 'Auto Detect', '192.168.1.2'],
    ['automatic', '127.0.0.1', '127.0.0.1'],
    ['wan', '127.0.0.1', '203.0.113.9'],
    ['wan|203.0.113.9', 'auto', '203.0.113.9'],
    ['wan|203.0.113.4', 'auto', '203.0.113.9'],
    ['lan|192.168.1.7', 'auto', '192.168.1.2'],
    ['lan|10.0.0.7', 'auto', '10.0.0.7'],
    ['gone|192.168.1.2', 'auto', null],
    ['unplugged', '10.0.0.5', null],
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
    // The first sender is on the manual list, which has no say in these modes. The second lies
    // just past the end of a private range.
    for (const sender of ['203.0.113.5', '172.32.0.1', '100.1.2.3', '127.0.0.11', '::1'])
      assert.ok(!allows(mode, sender), sender);
  }
  assert.deepEqual([allows('manual', '203.0.113.5'), allows('manual', '127.0.0.1')], [true, false]);
});

test('of two profiles that would listen in one place the second says so, and does the rest', () => {
  const profiles = sanitizeNetworkProfiles([
    {},
    { osc: { inputPort: 8000, send: true }, discovery: { enabled: true } },
    { enabled: false },
  ]);
  const { control } = defaultSettings();
  // Plans afresh at each call, because `control` is changed between the two.
  const outcome = () =>
    planProfiles(profiles, control, adapters).map((plan) => {
      const { state, message } = describeProfile(plan, new Map());
      return [state, message, ...plan.services.map(({ kind }) => kind)];
    });
  // Only inputs claim a place, so the second profile loses its input and keeps output and beacon.
  assert.deepEqual(outcome(), [
    ['listening', 'Listening 192.168.1.2:8000', 'osc-input'],
    ['error', 'Port 8000 is already used by "Main Network"', 'osc-output', 'beacon'],
    ['disabled', 'Disabled'],
  ]);
  control.osc.receive = false;
  assert.deepEqual(outcome().slice(0, 2), [
    ['listening', 'Ready'],
    ['listening', 'Ready', 'osc-output', 'beacon'],
  ]);
});

test('an input that works stays, whatever address would be chosen now', () => {
  const [lan] = adapters.slice(1);
  const { control } = defaultSettings();
  const first = { adapterId: 'automatic', osc: { inputPort: 8000 } };
  // An address already open is kept beside the one chosen now, unless it covers every address and
  // so suffices alone. It is given up when the profile asks for another `localIp`. In the last
  // case the open input outranks the order of the list, and the new profile gets no place.
  const cases: [what: string, openAt: string, profiles: object[], places: string[][]][] = [
    ['another network has come', '10.8.0.2', [first], [['192.168.1.2:8000', '10.8.0.2:8000']]],
    ['there was none', '0.0.0.0', [first], [['0.0.0.0:8000']]],
    [
      'another port is wanted',
      '192.168.1.2',
      [{ osc: { inputPort: 9000 } }],
      [['192.168.1.2:9000']],
    ],
    ['another address is wanted', '10.8.0.2', [{ localIp: '127.0.0.1' }], [['127.0.0.1:8000']]],
    [
      'one before it wants its place',
      '192.168.1.2',
      [{ id: 'new', osc: { inputPort: 8000 } }, first],
      [[], ['192.168.1.2:8000']],
    ],
  ];
  for (const [what, address, wanted, expected] of cases) {
    const [profile] = sanitizeNetworkProfiles([{ id: 'net', ...first }]);
    // The shared id `net` links a wanted profile to the open one; `new` overrides it and so counts
    // as a profile with nothing open.
    const profiles = sanitizeNetworkProfiles(wanted.map((one) => ({ id: 'net', ...one })));
    assert.ok(lan && profile);
    const open = [{ profile, services: [{ kind: 'osc-input', address, port: 8000 }] as const }];
    const places = planProfiles(profiles, control, [lan], open).map(({ services }) =>
      services.flatMap((service) =>
        service.kind === 'osc-input' ? `${service.address}:${service.port}` : [],
      ),
    );
    assert.deepEqual(places, expected, what);
  }
});
