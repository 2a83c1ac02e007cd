/*
 * Answers the two requests by which pages export a show as a package and import one. Both hand the
 * packing and unpacking to the same package process object; the export first gathers the show's
 * text, which may take several calls.
 */
import type { Handlers } from '../../bridge/operations';
import { parseJson } from '../../morvane-core/parse-json';
import { isRecord } from '../../morvane-core/settings/stored-values';
import { createTextCollector } from '../shows/text-pieces';
import { type ExportNeeds, exportPackage } from './export-package';
import { createPackageImport, type ImportNeeds } from './import-package';
import { createPackageProcess } from './package-process';

/** Shows that travel with their media as one file. */
export function createPackages(
  needs: ExportNeeds &
    ImportNeeds & {
      /** The built application's own folder. */
      appFolder: string;
    },
): Pick<Handlers, 'exportMorvanePackage' | 'importMorvanePackage'> {
  // Outlives the single call, since the pieces of one text come in separate requests.
  const texts = createTextCollector();
  const packageProcess = createPackageProcess(needs.appFolder);
  return {
    async exportMorvanePackage(from, { projectName, ...piece }) {
      const pieces = texts.add(from, piece);
      // The text isn't complete yet; a reply without an outcome says so.
      if (!pieces) return { ok: true };
      const show = parseJson(pieces.join(''));
      if (!isRecord(show)) return { ok: false, error: 'No Tavolen project data was supplied.' };
      return {
        ok: true,
        outcome: await exportPackage(from, needs, packageProcess, show, projectName),
      };
    },
    importMorvanePackage: createPackageImport(needs, packageProcess),
  };
}
