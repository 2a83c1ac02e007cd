/*
 * Sends values through `encodeMessage` and straight back through `decodeMessage`, without a
 * socket. The strict comparison tells -0 from 0 and a missing key from an undefined one.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { decodeMessage, encodeMessage, LARGEST_MESSAGE } from './wire';

test('messages arrive as they were sent', () => {
  // The key 'a.b' shows that a path is a list of keys, not a dotted text.
  const messages: unknown[] = [
    undefined,
    null,
    Number.NaN,
    'two\nlines "quoted" ä 🎭',
    [undefined, 1, undefined],
    { db: Number.NEGATIVE_INFINITY, list: [{ gain: Number.NaN }, Number.POSITIVE_INFINITY] },
    { missing: undefined, 'a.b': { '0': Number.NaN } },
    new Float32Array(0),
    // Texts of every length before them: buffers must still begin where they can be read.
    ...['', 'a', 'ab', 'abc', 'ü'].map((name) => [
      name,
      new Float32Array([0.5, Number.NaN, -0]),
      { bytes: new Uint8Array([1, 2, 3]), pcm: new Float32Array([1]), at: Number.NaN },
    ]),
  ];
  for (const message of messages) {
    const sent = encodeMessage(message);
    assert.deepEqual(decodeMessage(sent), message);
    if (typeof sent === 'string') continue;
    // Node's sockets hand over parts of larger buffers, at any offset.
    const within = Buffer.alloc(sent.length + 3);
    // Buffers begin at multiples of 8 in a message, so here they lie at 8n + 3, where floats can't
    // be read in place and must be copied.
    within.set(sent, 3);
    assert.deepEqual(decodeMessage(within.subarray(3)), message);
  }
});

test('of a part of a buffer only that part is sent, and the sender keeps its own', () => {
  // Two samples, 2 and 3, in a buffer that holds four.
  const pcm = new Float32Array([1, 2, 3, 4]).subarray(1, 3);
  const message = { pcm };
  assert.deepEqual(decodeMessage(encodeMessage(message)), { pcm: new Float32Array([2, 3]) });
  assert.equal(message.pcm, pcm);
});

test('64 MiB of samples pass, a message beyond the limit is refused', () => {
  // 16 Mi samples of 4 bytes, half of the limit.
  const pcm = new Float32Array(16 * 1024 * 1024);
  assert.equal((decodeMessage(encodeMessage([pcm])) as [Float32Array])[0].length, pcm.length);
  assert.throws(() => encodeMessage(new Uint8Array(LARGEST_MESSAGE + 1)), /too large/);
});
