/*
 * Reads the layout from stored device formats, builds the mixer's format from the expected layout,
 * and compares each with what is written here. Channels and loudspeakers carry over, while the
 * rate and the kind of sample become the mixer's.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mixerFormat, readLayout } from './sample-format';

/** As Windows keeps the formats of its devices, and as the mixer then plays on them. */
const devices = {
  'a sound card for two loudspeakers': {
    format: 'feff020080bb000000dc050008002000160020000300000003000000000010008000 00aa00389b71',
    layout: { channels: 2, speakers: 0x3 },
    played: 'feff020080bb000000dc050008002000160020000300000003000000000010008000 00aa00389b71',
  },
  'an interface of eight channels at 44,100 Hz and 24 bits': {
    format: 'feff080044ac0000602610001800180016001800 3f060000 0100000000001000800000aa00389b71',
    layout: { channels: 8, speakers: 0x63f },
    played: 'feff080080bb0000007017002000200016002000 3f060000 0300000000001000800000aa00389b71',
  },
  'an old one that only counts its channels': {
    format: '0100020044ac000010b10200040010000000',
    layout: { channels: 2, speakers: 0 },
    played: 'feff020080bb000000dc0500080020001600200000000000 0300000000001000800000aa00389b71',
  },
};

// With eight channels a frame grows from 24 to 32 bytes, and 48,000 of them make 1,536,000 bytes a
// second.
for (const [device, { format, layout, played }] of Object.entries(devices)) {
  test(`the mixer plays on ${device}`, () => {
    assert.deepEqual(readLayout(fromHex(format)), layout);
    assert.deepEqual(mixerFormat(layout), fromHex(played));
  });
}

/**
 * Buffer.from stops at the first space, so spaces go first. The strict comparison also tells a
 * Buffer from a Uint8Array, hence the copy.
 */
function fromHex(text: string): Uint8Array {
  return Uint8Array.from(Buffer.from(text.replaceAll(' ', ''), 'hex'));
}
