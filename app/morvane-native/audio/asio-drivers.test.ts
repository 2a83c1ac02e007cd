/*
 * Checks which output a request leads to when names repeat and devices come and go. Each case
 * makes drivers of the endpoints present, looks one up and compares the id of its endpoint, or the
 * message when none is found.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AsioDriverRequest } from '../../bridge/requests/asio';
import { driversOf, findDriver } from './asio-drivers';
import type { Endpoint } from './native/sinks/output-devices';

/**
 * Equal names unless one is given, as clashes are what most cases need.
 */
const output = (id: string, name = 'Desk'): Endpoint => ({
  id,
  name,
  direction: 'output',
  isDefault: id === 'default',
  channels: 2,
});

test('a driver is the device that was chosen, also when an equal one has taken its name', () => {
  // The second output is named "Desk (2)" here. Once the first is away it is plain "Desk", so only
  // its class id still leads to it.
  const [, right] = driversOf([output('left'), output('right')]);
  const chosen = { name: right?.name, clsid: right?.clsid };
  const cases: [what: string, request: AsioDriverRequest, now: Endpoint[], found: string][] = [
    ['plugged in in another order', chosen, [output('right'), output('left')], 'right'],
    ['the other one is away', chosen, [output('right')], 'right'],
    ['known by its name alone', { name: 'Desk' }, [output('left'), output('right')], 'left'],
    ['in another socket', { ...chosen, name: 'Desk' }, [output('elsewhere')], 'elsewhere'],
    [
      'another name counts',
      { ...chosen, name: 'Hall' },
      [output('right'), output('h', 'Hall')],
      'h',
    ],
    ['none named', {}, [output('left'), output('default', 'Hall')], 'default'],
    ['none named, and none there yet', {}, [], ''],
    ['not there yet', { name: 'Desk' }, [], 'The ASIO driver "Desk" is not there.'],
  ];
  for (const [what, request, now, found] of cases) {
    const driver = findDriver(driversOf(now), request);
    assert.equal(typeof driver === 'string' ? driver : driver.endpoint.id, found, what);
  }
});
