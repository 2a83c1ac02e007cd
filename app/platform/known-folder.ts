/*
 * Asks the Windows shell for the path of the documents folder, through a single native function
 * that is bound when this module loads.
 */
import { insist, loadLibrary } from '../win32/library';
import { idOf } from '../win32/objects';

interface Shell32 {
  SHGetKnownFolderPath(folder: Uint8Array, flags: number, user: null, path: string[]): number;
}
const shell32 = loadLibrary<Shell32>('shell32.dll', {
  SHGetKnownFolderPath: 'int32_t (void *, uint32_t, void *, _Out_ own_text *)',
});

/** Where Windows keeps the operator's documents. */
export function documentsFolder(): string {
  // The function returns a status, and writes the path into this array's only element.
  const path = [''];
  insist(shell32.SHGetKnownFolderPath(idOf('FDD39AD0-238F-46AF-ADB4-6C85480369C7'), 0, null, path));
  return path[0] ?? '';
}
