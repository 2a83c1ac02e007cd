import { resolve } from 'node:path';
import { lookAt } from './files/look-at';

/**
 * The first argument that names an existing show file, as an absolute path. When there is none, the
 * first that would name one, so that the operator hears of a slip, or of a drive that is silent; else
 * it is empty. Relative names count from `folder`, where the operator typed them.
 */
export async function findMorvaneProjectArg(
  args: readonly string[],
  folder: string,
): Promise<string> {
  const paths = args
    .map((argument) => argument.replace(/^"(.*)"$/s, '$1').trim())
    .filter((name) => /\.(tavl|mvane)$/i.test(name))
    .map((name) => resolve(folder, name));
  const seen = await lookAt(paths);
  const isShow = (_: string, i: number) => {
    const found = seen[i];
    return typeof found === 'object' && found.isFile;
  };
  return paths.find(isShow) ?? paths.find((_, i) => typeof seen[i] === 'string') ?? '';
}
