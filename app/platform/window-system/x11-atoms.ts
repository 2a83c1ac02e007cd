import type { X11Connection } from './x11-connection';
import { askForAtom, readAtom } from './x11-questions';

/** Finds the numbers that the server has for these names, by which window managers and programs speak. */
export function createAtoms<Name extends string>(
  { ask }: Pick<X11Connection, 'ask'>,
  names: readonly Name[],
): () => Promise<Readonly<Record<Name, number>>> {
  let known: Readonly<Record<Name, number>> | undefined;
  const find = async (name: string) => [name, readAtom(await ask(askForAtom(name)))] as const;
  return async () => {
    known ??= Object.fromEntries(await Promise.all(names.map(find))) as Record<Name, number>;
    return known;
  };
}
