/*
 * Checks when the live pattern shows its patterns anew and when it only updates them. A fake
 * bridge notes the requests and answers for each output whether its display is connected.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as answered } from 'node:timers/promises';
import type { TestPattern } from '../../bridge/requests/video';
import { Scope } from '../../morvane-core/scope';
import { createLivePattern } from './live-pattern';

test('a display that comes while the patterns are shown gets its own', async () => {
  const outputs = ['stage', 'side'].map((id) => ({ id, display: id }) as TestPattern);
  const connected = new Set(['stage']);
  const requests: string[] = [];
  const note = (request: string) => async () => {
    requests.push(request);
    return { ok: true, results: outputs.map(({ id }) => ({ id, ok: connected.has(id) })) };
  };
  const bridge = {
    showVideoTestPattern: note('show'),
    updateVideoTestPattern: note('update'),
    stopVideoTestPattern: note('stop'),
  } as unknown as PageBridge;
  const pattern = createLivePattern(bridge, () => outputs, new Scope());
  async function look(): Promise<void> {
    pattern.displaysFound(outputs.filter(({ id }) => connected.has(id)));
    await answered();
  }

  pattern.switchTo(true);
  await answered();
  // Only `stage` is found here, and it has its pattern already, so no request goes out.
  await look();
  assert.deepEqual(requests, ['show']);
  connected.add('side');
  await look();
  // The answer to the second `show` has emptied the list of those left out, so finding `side`
  // again sends nothing.
  await look();
  pattern.follow();
  assert.deepEqual(requests, ['show', 'show', 'update']);
});
