/**
 * Messages as they travel between pages and the main process. JSON carries what it can; what it
 * would lose (NaN, infinities, missing values) is listed behind it on a second line, and sample
 * buffers follow as the bytes that they are.
 */

/** Room for 64 MiB of samples and for the largest show. */
export const LARGEST_MESSAGE = 128 * 1024 * 1024;

const BUFFERS = {
  Float32Array,
  Float64Array,
  Int8Array,
  Int16Array,
  Int32Array,
  Uint8Array,
  Uint8ClampedArray,
  Uint16Array,
  Uint32Array,
};
type BufferName = keyof typeof BUFFERS;
type SampleBuffer = InstanceType<(typeof BUFFERS)[BufferName]>;

const LOST = {
  undefined: undefined,
  NaN: Number.NaN,
  Infinity: Number.POSITIVE_INFINITY,
  '-Infinity': Number.NEGATIVE_INFINITY,
};

/** What stands at a place of the message in place of JSON's null, and its bytes if it is a buffer. */
type Loss = [path: string[], what: keyof typeof LOST | BufferName, bytes?: number];

/** Every buffer begins at a multiple of this, so that it is read where it lies. */
const ALIGNMENT = 8;
const aligned = (offset: number) => Math.ceil(offset / ALIGNMENT) * ALIGNMENT;

export function encodeMessage(value: unknown): string | Uint8Array<ArrayBuffer> {
  const losses: Loss[] = [];
  const buffers: SampleBuffer[] = [];
  const plain = withoutLosses(value, [], losses, buffers);
  const json = JSON.stringify(plain) ?? 'null';
  const text = losses.length === 0 ? json : `${json}\n${JSON.stringify(losses)}`;

  const size = buffers.reduce((sum, buffer) => sum + aligned(buffer.byteLength), text.length);
  if (size > LARGEST_MESSAGE) {
    throw new Error(`The message is too large (${Math.round(size / 1024 / 1024)} MB).`);
  }
  return buffers.length === 0 ? text : frame(text, buffers);
}

export function decodeMessage(data: string | ArrayBuffer | Uint8Array<ArrayBuffer>): unknown {
  if (typeof data === 'string') return withLosses(data, () => undefined);

  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
  const textLength = new DataView(bytes.buffer, bytes.byteOffset).getUint32(0, true);
  const text = new TextDecoder().decode(bytes.subarray(4, 4 + textLength));
  let offset = aligned(4 + textLength);
  return withLosses(text, (name, length) => {
    const start = offset;
    offset += aligned(length);
    return readBuffer(bytes, start, name, length);
  });
}

/** The value as JSON can write it; copied only where a buffer had to be taken out. */
function withoutLosses(
  value: unknown,
  path: string[],
  losses: Loss[],
  buffers: SampleBuffer[],
): unknown {
  if (value === undefined || (typeof value === 'number' && !Number.isFinite(value))) {
    losses.push([[...path], String(value) as keyof typeof LOST]);
    return value;
  }
  if (typeof value !== 'object' || value === null) return value;
  if (ArrayBuffer.isView(value)) {
    const buffer = value as SampleBuffer;
    const name = buffer[Symbol.toStringTag];
    if (!Object.hasOwn(BUFFERS, name)) throw new TypeError(`A ${name} can't be sent.`);
    losses.push([[...path], name, buffer.byteLength]);
    buffers.push(buffer);
    return null;
  }

  let plain = value as Record<string, unknown>;
  for (const key of Object.keys(value)) {
    path.push(key);
    const before = plain[key];
    const after = withoutLosses(before, path, losses, buffers);
    path.pop();
    if (Object.is(before, after)) continue;
    if (plain === value) plain = (Array.isArray(value) ? [...value] : { ...value }) as typeof plain;
    plain[key] = after;
  }
  return plain;
}

function withLosses(
  text: string,
  nextBuffer: (name: BufferName, bytes: number) => unknown,
): unknown {
  const [json = '', losses] = text.split('\n');
  const message: Record<string, unknown> = { value: JSON.parse(json) };
  if (losses === undefined) return message.value;

  for (const [path, what, bytes = 0] of JSON.parse(losses) as Loss[]) {
    let place = message;
    let key = 'value';
    for (const next of path) {
      if (!Object.hasOwn(place, key)) throw new SyntaxError(`The message has no ${key}.`);
      place = place[key] as typeof place;
      key = next;
    }
    place[key] = Object.hasOwn(LOST, what)
      ? LOST[what as keyof typeof LOST]
      : nextBuffer(what as BufferName, bytes);
  }
  return message.value;
}

/** The text's length, the text, then each buffer. */
function frame(text: string, buffers: readonly SampleBuffer[]): Uint8Array<ArrayBuffer> {
  const encoded = new TextEncoder().encode(text);
  let offset = aligned(4 + encoded.length);
  const end = buffers.reduce((sum, buffer) => sum + aligned(buffer.byteLength), offset);

  const bytes = new Uint8Array(end);
  new DataView(bytes.buffer).setUint32(0, encoded.length, true);
  bytes.set(encoded, 4);
  for (const { buffer, byteOffset, byteLength } of buffers) {
    bytes.set(new Uint8Array(buffer, byteOffset, byteLength), offset);
    offset += aligned(byteLength);
  }
  return bytes;
}

function readBuffer(
  bytes: Uint8Array<ArrayBuffer>,
  start: number,
  name: BufferName,
  length: number,
): SampleBuffer {
  const Buffer = BUFFERS[name];
  const offset = bytes.byteOffset + start;
  const inPlace = offset % Buffer.BYTES_PER_ELEMENT === 0;
  return inPlace
    ? new Buffer(bytes.buffer, offset, length / Buffer.BYTES_PER_ELEMENT)
    : // Not `slice`, which copies nothing in Node's own buffers.
      new Buffer(new Uint8Array(bytes.subarray(start, start + length)).buffer);
}
