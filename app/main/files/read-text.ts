import { isUtf8 } from 'node:buffer';
import { createReadStream } from 'node:fs';
import { basename } from 'node:path';
import { readRefusal } from './refusals';

/**
 * Reads a text in JSON that another program may have written. Says what is wrong with one that is
 * not whole, as copies are that were broken off. One in another encoding is refused, too: its letters
 * would be lost without a word. `goesOn` hears of each piece that was read.
 */
export async function readJsonText(path: string, goesOn = () => {}): Promise<string> {
  const bytes = await readWhole(path, goesOn).catch((error) => {
    throw readRefusal(path, error);
  });
  if (bytes.subarray(0, ARCHIVE.length).equals(ARCHIVE)) {
    throw new Error(
      `${basename(path)} is a package. In a project, "Import" in the File menu opens it.`,
    );
  }
  if (!bytes.some((byte) => byte > BLANK)) throw new Error(`${path} is empty.`);
  if (endsEarly(bytes)) throw new Error(`${path} is cut off. Copy it again.`);
  if (isUtf8(bytes)) return bytes.toString('utf8');
  throw new Error(
    `${basename(path)} is not a text in UTF-8. Save it as UTF-8 in the program that wrote it.`,
  );
}

async function readWhole(path: string, goesOn: () => void): Promise<Buffer> {
  const pieces: Buffer[] = [];
  for await (const piece of createReadStream(path, { highWaterMark: PIECE_LENGTH })) {
    pieces.push(piece);
    goesOn();
  }
  return Buffer.concat(pieces);
}

const PIECE_LENGTH = 2 ** 20;
/** Packages begin like all zip archives. */
const ARCHIVE = Buffer.from('PK');
/** Signs up to this one show nothing. A power cut can leave a file that is full of zeros. */
const BLANK = 0x20;
const [QUOTE, BACKSLASH] = Buffer.from('"\\');
const [OPEN_LIST, END_LIST, OPEN_RECORD, END_RECORD] = Buffer.from('[]{}');

/** Whether the outermost list or record has no end. The cut may go through a letter. */
function endsEarly(bytes: Uint8Array): boolean {
  let depth = 0;
  let isInText = false;
  for (let at = 0; at < bytes.length; at += 1) {
    const byte = bytes[at];
    if (isInText) {
      if (byte === BACKSLASH) at += 1;
      else if (byte === QUOTE) isInText = false;
    } else if (byte === QUOTE) isInText = true;
    else if (byte === OPEN_LIST || byte === OPEN_RECORD) depth += 1;
    else if (byte === END_LIST || byte === END_RECORD) depth -= 1;
  }
  return depth > 0;
}
