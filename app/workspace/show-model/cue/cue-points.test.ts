import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Cue } from './cue';
import { getCueEditorRuntimeModel } from './cue-points';

function model(cueEditorMarkers: unknown) {
  const cue = { type: 'Audio', durationSeconds: 100, cueEditorMarkers };
  return getCueEditorRuntimeModel(cue as unknown as Cue);
}

test('In and Out may be stored in any order, and are never the same', () => {
  const cases: [stored: unknown, inSeconds: number, outSeconds: number][] = [
    [undefined, 0, 100],
    [{ in: 75, out: 25 }, 25, 75],
    [{ in: '10', out: 'x' }, 10, 100],
    [{ in: -5, out: 500 }, 0, 100],
    [{ in: 50, out: 50 }, 50, 50.02],
    [{ in: 100, out: 100 }, 100, 100],
  ];
  for (const [stored, inSeconds, outSeconds] of cases) {
    const { inSeconds: from, outSeconds: to } = model(stored) ?? {};
    assert.deepEqual([from, to], [inSeconds, outSeconds], JSON.stringify(stored));
  }
  assert.equal(getCueEditorRuntimeModel({ type: 'Audio' } as Cue), null);
});

test('each marker between In and Out repeats what lies since the one before it', () => {
  const markers = [
    { percent: 60, loopCount: -1 },
    { percent: 20, loopCount: 1 },
    { percent: 40, loopCount: 2.9 },
    null,
  ];
  assert.deepEqual(model({ in: 20, markers })?.markers, [
    { sourceIndex: 2, regionStartSeconds: 20, seconds: 40, loopCount: 2 },
    { sourceIndex: 0, regionStartSeconds: 40, seconds: 60, loopCount: -1 },
  ]);
});
