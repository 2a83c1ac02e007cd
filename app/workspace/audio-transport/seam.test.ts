import assert from 'node:assert/strict';
import { test } from 'node:test';
import { alignChunkSeamByOverlap, type Samples } from './seam';

const OVERLAP = 3840;
const SEARCH = 1200;

/** Noise that depends on the frame alone, interleaved. */
function piece(from: number, frames: number, level = 1): Samples {
  const pcm = new Float32Array(2 * frames);
  for (let i = 0; i < pcm.length; i += 1) {
    pcm[i] = level * (((Math.sin(2 * from + i + 1) * 43758.5453) % 1) - 0.5);
  }
  return { pcm, channels: 2 };
}

test('a piece is cut where it repeats the end of the one before', () => {
  const end = 100_000;
  const tail = piece(end - 576, 576);
  const incoming = (late: number, level?: number) =>
    piece(end - OVERLAP - late, OVERLAP + SEARCH + 1000, level);
  const cases: [what: string, incoming: Samples, cut: number][] = [
    ['in its place', incoming(0), OVERLAP],
    ['301 frames late', incoming(301), OVERLAP + 301],
    ['nothing matches', piece(5, OVERLAP + SEARCH), OVERLAP],
    ['silence', incoming(0, 0), OVERLAP],
    ['too short to be judged', piece(end - OVERLAP, OVERLAP + 20), OVERLAP],
  ];
  for (const [what, sound, cut] of cases) {
    assert.equal(alignChunkSeamByOverlap(tail, sound, OVERLAP, SEARCH), cut, what);
  }
});
