import path from 'node:path';

/** What the systems call a drive that is gone, or that nobody can reach. */
const GONE = ['ENODEV', 'ENXIO', 'ESTALE', 'ETIMEDOUT', 'EHOSTDOWN', 'EHOSTUNREACH', 'ENETUNREACH'];

/**
 * The error that says in words why `target` could not be written, in place of the system's. Others,
 * such as that of a medium which can't be read into an export, stay as they are.
 */
export function writeRefusal(target: string, error: unknown, system = process.platform): unknown {
  if (!isOfWriting(target, error)) return error;
  const { code, syscall } = error;
  return Object.assign(new Error(reason(), { cause: error }), { code });

  function reason(): string {
    const folder = path.dirname(target);
    switch (code) {
      case 'EPERM':
      case 'EACCES':
      case 'EBUSY':
        if (code === 'EBUSY' || (syscall === 'rename' && system === 'win32')) {
          return `Another program has this file open: ${target}. Close it there, or choose another name.`;
        }
        return syscall === 'access'
          ? `This file is write-protected: ${target}. Take its protection away, or choose another name.`
          : `Nothing may be written to this folder: ${folder}. Choose another one.`;
      case 'EROFS':
        return `This drive is write-protected: ${folder}. Choose another one.`;
      case 'ENOSPC':
      case 'EDQUOT':
        return `There is no room left on the drive for ${target}. Delete something there, or choose another drive.`;
      case 'EFBIG':
        return `This drive takes no file as large as ${target}. Choose another one.`;
      case 'ENAMETOOLONG':
        return `This name is too long for the drive: ${target}. Choose a shorter one.`;
      case 'ENOENT':
      case 'ENOTDIR':
        return `This folder is not there: ${folder}. Connect its drive, or choose another one.`;
      default:
        return GONE.includes(code)
          ? `The drive of this folder is gone: ${folder}. Connect it, or choose another one.`
          : `${target} can't be written: ${error instanceof Error ? error.message : code}`;
    }
  }
}

function isOfWriting(
  target: string,
  error: unknown,
): error is Error & { code: string; syscall: string } {
  if (!(error instanceof Error && 'code' in error && 'syscall' in error)) return false;
  const isOfOther =
    'path' in error && path.dirname(String(error.path)) !== path.dirname(path.resolve(target));
  return error.syscall !== 'read' && !isOfOther;
}
