import type { OscArgument } from '../../bridge/requests/network';

/** An OSC message as one datagram carries it. Bundles, blobs and time tags are not understood. */
export interface OscMessage {
  address: string;
  args: OscArgument[];
}

/** What fits into one datagram. */
const LARGEST_MESSAGE = 65_507;

/** Throws when a text, a number or the whole can't be written. */
export function encodeMessage(address: unknown, args: readonly unknown[] = []): Buffer {
  const encoded = args.map(encodeArgument);
  const tags = `,${encoded.map(({ tag }) => tag).join('')}`;
  const message = Buffer.concat([
    encodeText(String(address ?? '')),
    encodeText(tags),
    ...encoded.map(({ bytes }) => bytes),
  ]);
  if (message.length > LARGEST_MESSAGE) {
    throw new Error(`An OSC message of ${message.length} bytes is too large to be sent`);
  }
  return message;
}

/** Throws when a number is cut off. */
export function decodeMessage(datagram: Buffer): OscMessage {
  const address = readText(datagram, 0);
  const tags = readText(datagram, address.end);
  const args: OscArgument[] = [];
  let at = tags.end;
  for (const tag of tags.text.slice(1)) {
    if (tag === 'i' || tag === 'f') {
      if (at + 4 > datagram.length) throw new Error('The OSC message ends within a number');
      args.push(tag === 'i' ? datagram.readInt32BE(at) : datagram.readFloatBE(at));
      at += 4;
    } else if (tag === 's') {
      const { text, end } = readText(datagram, at);
      args.push(text);
      at = end;
    } else if (tag === 'T' || tag === 'F') {
      args.push(tag === 'T');
    }
  }
  return { address: address.text, args };
}

function encodeArgument(value: unknown): { tag: string; bytes: Buffer } {
  if (typeof value === 'boolean') return { tag: value ? 'T' : 'F', bytes: Buffer.alloc(0) };
  if (typeof value !== 'number') return { tag: 's', bytes: encodeText(String(value ?? '')) };
  const bytes = Buffer.alloc(4);
  if (Number.isInteger(value)) {
    if (value !== (value | 0)) throw new Error(`${value} is too large for an OSC message`);
    bytes.writeInt32BE(value);
    return { tag: 'i', bytes };
  }
  bytes.writeFloatBE(value);
  return { tag: 'f', bytes };
}

/** Ends with one to four zero bytes, at a multiple of four. */
function encodeText(text: string): Buffer {
  if (text.includes('\0')) throw new Error('A text with a zero character can’t be sent by OSC');
  const length = Buffer.byteLength(text);
  const bytes = Buffer.alloc(length + 4 - (length % 4));
  bytes.write(text);
  return bytes;
}

function readText(datagram: Buffer, from: number): { text: string; end: number } {
  const zero = datagram.indexOf(0, from);
  const length = zero < 0 ? datagram.length : zero;
  return { text: datagram.toString('utf8', from, length), end: (Math.floor(length / 4) + 1) * 4 };
}
