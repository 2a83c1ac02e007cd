/*
 * Builds the services on an empty object as the bridge, so that calling one of its methods
 * meanwhile would throw, then lists by name the members that are falsy.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../test/support/clock';
import type { PageBridge } from '../bridge/page-bridge';
import { createServices } from './create-services';

test('the areas are built without a page, a main process or each other', () => {
  const services = createServices({ bridge: {} as PageBridge, clock: createHandClock() });
  const missing = Object.entries(services).filter(([, member]) => !member);
  assert.deepEqual(missing, []);
});
