import assert from 'node:assert/strict';
import { test } from 'node:test';
import { listDevices } from './devices';

test('the default device is known in every language of the browser', async () => {
  const cases: [standard: string, chosen: string[]][] = [
    ['Default - Desk (USB - Audio)', ['Desk (USB - Audio)']],
    ['Standard - Webcam', ['Webcam']],
    ['Default', []],
  ];
  for (const [standard, chosen] of cases) {
    const devices = [
      { deviceId: 'default', label: standard },
      { deviceId: 'communications', label: 'Kommunikation - Webcam' },
      { deviceId: '1', label: 'Webcam' },
      { deviceId: '2', label: 'Desk (USB - Audio)' },
    ].map((device) => ({ ...device, kind: 'audioinput' }));
    const mediaDevices = { enumerateDevices: async () => devices };
    Object.defineProperty(globalThis, 'navigator', { value: { mediaDevices }, configurable: true });
    const found = await listDevices();
    assert.equal(found.length, 2);
    assert.deepEqual(
      found.filter(({ isDefault }) => isDefault).map(({ label }) => label),
      chosen,
    );
  }
});
