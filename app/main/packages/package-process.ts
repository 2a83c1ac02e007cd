import path from 'node:path';
import { LONGEST_SILENCE_MS } from '../files/file-process';
import { startNodeProgram } from '../files/node-program';
import type { PackedPackage, ToPack } from './pack-package';
import type { ToUnpack, UnpackedPackage } from './unpack-package';

export type PackageOrder = { pack: ToPack } | { unpack: ToUnpack };
export type PackageOutcome =
  { ok: true; result: PackedPackage | UnpackedPackage } | { ok: false; error: string };
/** `sign`: the drives still give and take what is being packed. */
export type FromPackageWorker = PackageOutcome | 'sign';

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
  /** `silence` is why the work is given up when no sign comes for too long. */
  function run<Result>(order: PackageOrder, silence?: Error): Promise<Result> {
    const child = startNodeProgram(path.join(appFolder, 'main/packages/package-worker.js'));
    return new Promise((resolve, reject) => {
      const giveUp = () => {
        // It deletes what is half packed, as soon as the drive lets it.
        child.disconnect();
        reject(silence);
      };
      const limit = silence && setTimeout(giveUp, LONGEST_SILENCE_MS);
      const end = (settle: () => void) => {
        clearTimeout(limit);
        settle();
      };
      child.on('message', (message: FromPackageWorker) => {
        if (message === 'sign') limit?.refresh();
        else if (message.ok) end(() => resolve(message.result as Result));
        else end(() => reject(new Error(message.error)));
      });
      child.once('error', (error) => end(() => reject(error)));
      child.once('exit', () =>
        end(() => reject(new Error('The process that works at the package has ended.'))),
      );
      child.send(order, (failure) => failure && reject(failure));
    });
  }
  return {
    pack: (pack) => run({ pack }, silentDrives(pack.filePath)),
    unpack: (unpack) => run({ unpack }),
  };
}

function silentDrives(filePath: string): Error {
  const drives = 'its drive, or that of a medium, does not answer';
  return new Error(`Nothing more could be packed into ${filePath}: ${drives}.`);
}
