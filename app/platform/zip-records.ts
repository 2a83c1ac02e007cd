/** The records that stand in a zip archive around its files. */

export interface PackedFile {
  /** With slashes. */
  name: string;
  compress: boolean;
  /** Too large for an archive without 64-bit numbers. */
  isLarge: boolean;
  modified: Date;
  /** Where its header begins in the archive. */
  offset: number;
  /** CRC-32 of the content. */
  sum: number;
  size: number;
  packedSize: number;
}

/** Above this a number is kept in 64 bits. Leaves room for what deflating makes longer. */
export const LARGE = 0xff00_0000;
/** Stands in the place of a number that is kept elsewhere, in 64 bits. */
const ELSEWHERE = 0xffff_ffff;

/**
 * Stands before a file's content. Its sum and size aren't known yet, and follow in
 * `fileDescriptor`.
 */
export function fileHeader(file: PackedFile): Buffer {
  const size = file.isLarge ? ELSEWHERE : 0;
  const more = file.isLarge ? largeNumbers(0, 0) : NONE;
  const name = Buffer.from(file.name);
  return Buffer.concat([
    record([4, 0x04034b50], ...common(file), [4, 0], [4, size], [4, size]),
    record([2, name.length], [2, more.length]),
    name,
    more,
  ]);
}

/** Stands behind the file's content. */
export function fileDescriptor({ isLarge, sum, size, packedSize }: PackedFile): Buffer {
  const width = isLarge ? 8 : 4;
  return record([4, 0x08074b50], [4, sum], [width, packedSize], [width, size]);
}

/** The list of all files, which ends the archive. */
export function directory(files: readonly PackedFile[], offset: number): Buffer {
  const list = Buffer.concat(files.map(listed));
  const isLarge = offset > LARGE || files.length >= 0xffff;
  const end = offset + list.length;
  const large = isLarge
    ? [
        record([4, 0x06064b50], [8, 44], [2, MADE_BY], [2, 45], [4, 0], [4, 0]),
        record([8, files.length], [8, files.length], [8, list.length], [8, offset]),
        record([4, 0x07064b50], [4, 0], [8, end], [4, 1]),
      ]
    : [];
  const count = isLarge ? 0xffff : files.length;
  return Buffer.concat([
    list,
    ...large,
    record([4, 0x06054b50], [2, 0], [2, 0], [2, count], [2, count]),
    record([4, isLarge ? ELSEWHERE : list.length], [4, isLarge ? ELSEWHERE : offset], [2, 0]),
  ]);
}

function listed(file: PackedFile): Buffer {
  const { sum, size, packedSize, offset } = file;
  const isLarge = file.isLarge || offset > LARGE;
  const more = isLarge ? largeNumbers(size, packedSize, offset) : NONE;
  const [shownPacked, shownSize, shownOffset] = isLarge
    ? [ELSEWHERE, ELSEWHERE, ELSEWHERE]
    : [packedSize, size, offset];
  const name = Buffer.from(file.name);
  return Buffer.concat([
    record([4, 0x02014b50], [2, MADE_BY], ...common({ ...file, isLarge })),
    record([4, sum], [4, shownPacked], [4, shownSize], [2, name.length], [2, more.length]),
    record([2, 0], [2, 0], [2, 0], [4, PLAIN_FILE * 0x10000], [4, shownOffset]),
    name,
    more,
  ]);
}

const NONE = Buffer.alloc(0);
/** Unix, so that the permissions count. */
const MADE_BY = 0x032d;
const PLAIN_FILE = 0o100644;
/** The name is in UTF-8, and sums and sizes stand behind the content. */
const FLAGS = 0x0808;

function common({ compress, isLarge, modified }: PackedFile): Field[] {
  const time =
    (modified.getHours() << 11) | (modified.getMinutes() << 5) | (modified.getSeconds() >> 1);
  const date =
    ((modified.getFullYear() - 1980) << 9) | ((modified.getMonth() + 1) << 5) | modified.getDate();
  return [
    [2, isLarge ? 45 : 20],
    [2, FLAGS],
    [2, compress ? 8 : 0],
    [2, time],
    [2, date],
  ];
}

function largeNumbers(...numbers: number[]): Buffer {
  return record([2, 1], [2, numbers.length * 8], ...numbers.map((number): Field => [8, number]));
}

type Field = readonly [bytes: 2 | 4 | 8, value: number];

/** Puts numbers one behind the other, the lowest byte first. */
function record(...fields: Field[]): Buffer {
  const bytes = Buffer.alloc(fields.reduce((length, [width]) => length + width, 0));
  let at = 0;
  for (const [width, value] of fields) {
    if (width === 8) bytes.writeBigUInt64LE(BigInt(value), at);
    else bytes.writeUIntLE(value, at, width);
    at += width;
  }
  return bytes;
}
