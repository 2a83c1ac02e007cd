import assert from 'node:assert/strict';
import { test } from 'node:test';
import { runShow } from '../../../test/support/run-show';

test('cues wait, play and follow', async () => {
  const { journal } = await runShow({
    cues: [
      { number: '1', type: 'Hold', duration: '00:05', autoFollow: true, postWait: '00:02' },
      { number: '2', type: 'Hold', duration: '00:01', preWait: '00:03' },
    ],
    steps: [
      [0, 'go', '1'],
      [2, 'pause'],
      [3, 'resume'],
    ],
  });
  assert.deepEqual(journal, [
    '0.000 started 1',
    '2.000 paused 1',
    '3.000 resumed 1',
    '8.000 finished 1',
    '8.000 stopped 1',
    '11.000 started 2',
    '12.000 finished 2',
    '12.000 stopped 2',
  ]);
});
