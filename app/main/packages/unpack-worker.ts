import { parentPort, workerData } from 'node:worker_threads';
import { errorText } from '../../morvane-core/error-text';
import { type UnpackedPackage, unpackPackage } from './unpack-package';

/** What this thread, which unpacks one package, says at its end. */
export type Unpacked = { ok: true; package: UnpackedPackage } | { ok: false; error: string };

const tell = (outcome: Unpacked) => parentPort?.postMessage(outcome);

try {
  tell({ ok: true, package: await unpackPackage(workerData) });
} catch (error) {
  tell({ ok: false, error: errorText(error) });
}
