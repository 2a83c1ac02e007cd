import type { Handlers } from '../../bridge/operations';
import { type ExportNeeds, exportPackage } from './export-package';
import { createPackageImport, type ImportNeeds } from './import-package';

/** Shows that travel with their media as one file. */
export function createPackages(
  needs: ExportNeeds & ImportNeeds,
): Pick<Handlers, 'export-morvane-package' | 'import-morvane-package'> {
  return {
    'export-morvane-package': (_from, show) => exportPackage(needs, show),
    'import-morvane-package': createPackageImport(needs),
  };
}
