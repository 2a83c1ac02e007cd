import path from 'node:path';
import { startNodeProgram } from '../files/node-program';
import type { PackedPackage, ToPack } from './pack-package';
import type { ToUnpack, UnpackedPackage } from './unpack-package';

export type PackageOrder = { pack: ToPack } | { unpack: ToUnpack };
export type PackageOutcome =
  { ok: true; result: PackedPackage | UnpackedPackage } | { ok: false; error: string };

/** Packs and unpacks packages, with their gigabytes of media. */
export interface PackageProcess {
  pack(order: ToPack): Promise<PackedPackage>;
  unpack(order: ToUnpack): Promise<UnpackedPackage>;
}

/**
 * Has a process of its own do each: nobody knows what a package holds, or whether its drive answers,
 * and a show may run.
 */
export function createPackageProcess(appFolder: string): PackageProcess {
  function run<Result>(order: PackageOrder): Promise<Result> {
    const child = startNodeProgram(path.join(appFolder, 'main/packages/package-worker.js'));
    return new Promise((resolve, reject) => {
      child.once('message', (outcome: PackageOutcome) => {
        if (outcome.ok) resolve(outcome.result as Result);
        else reject(new Error(outcome.error));
      });
      child.once('error', reject);
      child.once('exit', () =>
        reject(new Error('The process that works at the package has ended.')),
      );
      child.send(order, (failure) => failure && reject(failure));
    });
  }
  return {
    pack: (pack) => run({ pack }),
    unpack: (unpack) => run({ unpack }),
  };
}
