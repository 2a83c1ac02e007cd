/*
 * Holds the codec to fixed bytes in both directions, so that encoder and decoder can't merely
 * agree with each other.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { OscArgument } from '../../bridge/requests/network';
import { decodeMessage, encodeMessage } from './osc-codec';

test('messages have the bytes that other OSC programs expect', () => {
  const cases: [address: string, args: OscArgument[], bytes: string][] = [
    ['/abc', [], '2f616263000000002c000000'],
    ['/a/b', [1, 'hi'], '2f612f62000000002c697300000000016869 0000'],
    [
      '/cue/é',
      [-1, 0.5, 'hi!!', true, false],
      '2f6375652fc3a900 2c69667354460000 ffffffff 3f000000 6869212100000000',
    ],
  ];
  for (const [address, args, bytes] of cases) {
    const message = encodeMessage(address, args);
    assert.equal(message.toString('hex'), bytes.replaceAll(' ', ''));
    assert.deepEqual(decodeMessage(message), { address, args });
  }
});

test('what no datagram can hold is refused, and cut off ones are noticed', () => {
  // The two numbers lie one beyond either end of the signed 32-bit range. The long text takes
  // 65,504 bytes, and address and tags add 8, which makes 65,512 against the 65,507 allowed.
  for (const value of [2 ** 31, -(2 ** 31) - 1, 'a\0b', 'x'.repeat(65_500)]) {
    assert.throws(() => encodeMessage('/a', [value]), Error, String(value).slice(0, 20));
  }
  assert.throws(() => decodeMessage(encodeMessage('/a', [1]).subarray(0, -1)), /ends within/);
  // A kind of argument that isn't known adds nothing.
  assert.deepEqual(decodeMessage(Buffer.from('/a\0\0,ib\0\0\0\0\x07')).args, [7]);
  // Without a zero byte the address runs to the end, and the tags, read from offset 8 of 6 bytes,
  // come out empty.
  assert.deepEqual(decodeMessage(Buffer.from('no end')), { address: 'no end', args: [] });
  assert.deepEqual(decodeMessage(Buffer.alloc(0)), { address: '', args: [] });
});
