import { errorText } from '../../morvane-core/error-text';
import { packPackage } from './pack-package';
import type { PackageOrder, PackageOutcome } from './package-process';
import { unpackPackage } from './unpack-package';

/** The process that packs or unpacks one package for the main process. */

process.once('message', async (order: PackageOrder) => {
  // It ends once the main process has the outcome, which may be big.
  const tell = (outcome: PackageOutcome) => process.send?.(outcome, () => process.exit());
  try {
    const result =
      'pack' in order ? await packPackage(order.pack) : await unpackPackage(order.unpack);
    tell({ ok: true, result });
  } catch (error) {
    tell({ ok: false, error: errorText(error) });
  }
});
// What was half made goes.
process.on('disconnect', () => process.exit());
