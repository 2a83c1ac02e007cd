import type { Session } from '../browser/debugging-pipe';
import type { PageMessage } from './page-guard';

/** Where a page keeps the files whose paths it waits for. */
export const HELD_FILES = 'desktop.heldFiles';

/**
 * Answers at once where a dropped file lies. For that, it holds back the event that brings files until
 * their paths are known, and then sends it again.
 * Runs inside pages, so it uses nothing from outside.
 */
export function holdFiles(
  tell: (message: PageMessage) => void,
  heldFiles: string,
): (file: File) => string {
  const paths = new WeakMap<File, string>();
  const held: (File[] & { release(...paths: string[]): void })[] = [];
  Object.defineProperty(window, Symbol.for(heldFiles), { value: held });

  window.addEventListener(
    'drop',
    (event) => {
      const { target } = event;
      const files = [...(event.dataTransfer?.files ?? [])];
      // This is the event that was sent again.
      if (files.every((file) => paths.has(file))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      const release = (...found: string[]) => {
        for (const [index, file] of files.entries()) paths.set(file, found[index] ?? '');
        const dataTransfer = new DataTransfer();
        for (const file of files) dataTransfer.items.add(file);
        const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
        const place = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey };
        const how = { bubbles: true, cancelable: true, composed: true };
        target?.dispatchEvent(new DragEvent('drop', { ...how, ...place, dataTransfer }));
      };
      held.push(Object.assign([...files], { release }));
      tell({ what: 'files' });
    },
    true,
  );
  return (file) => paths.get(file) ?? '';
}

/** Tells a page the paths of the files that it has held back the longest. */
export async function releaseFiles(page: Session): Promise<void> {
  const objectGroup = 'held files';
  const { result: files } = await page.send('Runtime.evaluate', {
    expression: `globalThis[Symbol.for(${JSON.stringify(HELD_FILES)})].shift()`,
    objectGroup,
  });
  if (!files.objectId) return;
  const { result: properties } = await page.send('Runtime.getProperties', {
    objectId: files.objectId,
    ownProperties: true,
  });
  const paths = properties
    .filter(({ name }) => /^\d+$/.test(name))
    .map(async ({ value }) => {
      const { path } = await page.send('DOM.getFileInfo', { objectId: value?.objectId ?? '' });
      return path;
    });
  const found = await Promise.all(paths.map((path) => path.catch(() => '')));
  await page.send('Runtime.callFunctionOn', {
    objectId: files.objectId,
    functionDeclaration: 'function (...paths) { this.release(...paths) }',
    arguments: found.map((value) => ({ value })),
  });
  await page.send('Runtime.releaseObjectGroup', { objectGroup });
}
