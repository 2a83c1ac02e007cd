import { createRequire } from 'node:module';
import path from 'node:path';
import { errorText } from '../morvane-core/error-text';

/** Where a module may lie below its wrapper's folder, the first choice first. */
const PLACES = ['native/build/Release', 'native/build/Debug', 'native'];

/** Operations are looked up when they are called, since an older module may lack some. */
type LoadedModule<Operations> =
  { module: Partial<Operations>; error: null } | { module: null; error: string };

/**
 * Loads the native module of a wrapper. Without one the application runs all the same, so a failure
 * is only remembered. `folder` is the wrapper's own in the built application.
 */
export function loadModule<Operations>(folder: string, name: string): LoadedModule<Operations> {
  const load = createRequire(import.meta.url);
  let error = '';
  for (const place of PLACES) {
    try {
      return { module: load(path.join(folder, place, `${name}.cjs`)), error: null };
    } catch (failure) {
      // Node adds a list of files, of which only the developers know something.
      [error = ''] = errorText(failure).split('\n');
    }
  }
  return { module: null, error };
}
