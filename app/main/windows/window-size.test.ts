import assert from 'node:assert/strict';
import { test } from 'node:test';
import { placeWindow, type ShellWindowKind } from './window-size';

test('windows take their share of the work area within limits', () => {
  const cases: [workArea: string, kind: ShellWindowKind, size: string, minSize: string][] = [
    ['1920x1040', 'start', '900x560', '820x520'],
    ['1920x1040', 'workspace', '1800x977', '1180x760'],
    ['1920x1040', 'settings', '980x680', '820x560'],
    ['1366x728', 'start', '900x509', '820x460'],
    ['1366x728', 'workspace', '1311x684', '1180x640'],
    ['1366x728', 'settings', '980x596', '820x500'],
    ['1024x600', 'workspace', '983x560', '901x560'],
    ['960x540', 'workspace', '960x500', '900x500'],
    ['960x540', 'settings', '820x500', '720x500'],
  ];
  for (const [workArea, kind, size, minSize] of cases) {
    const [width = 0, height = 0] = workArea.split('x').map(Number);
    const placed = placeWindow(kind, { x: 0, y: 0, width, height });
    assert.equal(`${placed.bounds.width}x${placed.bounds.height}`, size, `${kind} on ${workArea}`);
    assert.equal(`${placed.minSize.width}x${placed.minSize.height}`, minSize, kind);
  }
});

test('a window stands in the middle, and its title bar is never cut off', () => {
  const onSecondRow = placeWindow('start', { x: 100, y: 40, width: 1920, height: 1040 });
  assert.deepEqual(onSecondRow.bounds, { x: 610, y: 280, width: 900, height: 560 });
  const onSmall = placeWindow('workspace', { x: 0, y: 25, width: 1024, height: 600 });
  assert.deepEqual(onSmall.bounds, { x: 20, y: 65, width: 983, height: 560 });
});
