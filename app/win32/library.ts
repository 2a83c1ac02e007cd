import koffi, { type KoffiFunc } from 'koffi';

/** Something that Windows keeps; 0n is nothing. */
export type Pointer = bigint;

/** Windows has refused a call, for the reason that `code` stands for. */
export class Refusal extends Error {
  constructor(readonly code: number) {
    super(`Windows answers 0x${code.toString(16)}.`);
  }
}

/** For calls that answer with an `HRESULT`: below zero it is a refusal. */
export function insist(result: number): void {
  if (result < 0) throw new Refusal(result >>> 0);
}

/**
 * Functions of a library of Windows, under its own names. Each is declared as in C, without its name:
 * `{ Sleep: 'void (uint32_t)' }`. `Sleep.async` calls it in another thread.
 */
export function loadLibrary<
  Functions extends Record<keyof Functions, (...given: never[]) => unknown>,
>(
  file: string,
  declarations: Record<keyof Functions, string>,
): { [Name in keyof Functions]: KoffiFunc<Functions[Name]> } {
  const library = koffi.load(file);
  const functions = Object.entries<string>(declarations).map(([name, declaration]) => [
    name,
    library.func(declaration.replace('(', `__stdcall ${name}(`)),
  ]);
  return Object.fromEntries(functions);
}
