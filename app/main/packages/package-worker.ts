import { errorText } from '../../morvane-core/error-text';
import { packPackage } from './pack-package';
import type { FromPackageWorker, PackageOrder, PackageOutcome } from './package-process';
import { unpackPackage } from './unpack-package';

/** The process that packs or unpacks one package for the main process. */

const BETWEEN_SIGNS_MS = 1000;

process.once('message', async (order: PackageOrder) => {
  // It ends once the main process has the outcome, which may be big.
  const tell = (outcome: PackageOutcome) => process.send?.(outcome, () => process.exit());
  try {
    const result =
      'pack' in order ? await packPackage(order.pack, giveSign) : await unpackPackage(order.unpack);
    tell({ ok: true, result });
  } catch (error) {
    tell({ ok: false, error: errorText(error) });
  }
});

let lastSign = 0;

/** Called for each piece of a file, which may be thousands in a second. */
function giveSign(): void {
  const now = performance.now();
  if (now - lastSign < BETWEEN_SIGNS_MS) return;
  lastSign = now;
  process.send?.('sign' satisfies FromPackageWorker);
}
// What was half made goes.
process.on('disconnect', () => process.exit());
