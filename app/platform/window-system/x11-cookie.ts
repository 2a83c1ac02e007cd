import { readFileSync } from 'node:fs';
import { homedir, hostname } from 'node:os';
import path from 'node:path';

/** The one way of showing that a program may use an X server which all of them know. */
export const COOKIE = 'MIT-MAGIC-COOKIE-1';

/** How an entry says where its display is: on the machine with this name, or anywhere. */
const NAMED_MACHINE = 256;
const ANY_MACHINE = 0xffff;

/** The secret that the X server of this display gave the user, if it wants to see one. */
export function findCookie(
  display: string,
  environment: Readonly<Record<string, string | undefined>>,
): Buffer | undefined {
  try {
    const file = environment.XAUTHORITY || path.join(homedir(), '.Xauthority');
    return pickCookie(readFileSync(file), display, hostname());
  } catch {
    return undefined;
  }
}

function pickCookie(file: Buffer, display: string, machine: string): Buffer | undefined {
  let at = 0;
  const readNumber = () => {
    at += 2;
    return file.readUInt16BE(at - 2);
  };
  const readField = () => {
    const length = readNumber();
    at += length;
    return file.subarray(at - length, at);
  };
  while (at < file.length) {
    const place = readNumber();
    const [address, number, kind, cookie] = [readField(), readField(), readField(), readField()];
    const isHere =
      place === ANY_MACHINE || (place === NAMED_MACHINE && address.toString() === machine);
    const isThisOne = number.length === 0 || number.toString() === display;
    if (isHere && isThisOne && kind.toString() === COOKIE) return cookie;
  }
  return undefined;
}
