import path from 'node:path';
import { errorText } from '../../morvane-core/error-text';

/** What the systems call a drive that is gone, or that nobody can reach. */
const GONE = ['ENODEV', 'ENXIO', 'ESTALE', 'ETIMEDOUT', 'EHOSTDOWN', 'EHOSTUNREACH', 'ENETUNREACH'];

type SystemError = Error & { code: string; syscall: string };

/**
 * The error that says in words why `source` could not be read, in place of the system's. Others, such
 * as that of a place which it is copied to, stay as they are.
 */
export function readRefusal(source: string, error: unknown): unknown {
  if (!isOfSystem(error) || !isOfReading(source, error)) return error;
  const { code } = error;
  return Object.assign(new Error(reason(), { cause: error }), { code });

  function reason(): string {
    switch (code) {
      case 'ENOENT':
      case 'ENOTDIR':
        return `There is no such file: ${source}`;
      case 'EBUSY':
        return `Another program has this file open: ${source}. Close it there.`;
      case 'EPERM':
      case 'EACCES':
        return `This file may not be read: ${source}. Allow it, or choose a copy of it.`;
      default:
        return GONE.includes(code)
          ? `The drive of this file is gone: ${source}. Connect it.`
          : `${source} can't be read: ${errorText(error)}`;
    }
  }
}

/**
 * The error that says in words why `target` could not be written, in place of the system's. Others,
 * such as that of a medium which can't be read into an export, stay as they are.
 */
export function writeRefusal(target: string, error: unknown, system = process.platform): unknown {
  if (!isOfSystem(error) || !isOfWriting(target, error)) return error;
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
          : `${target} can't be written: ${errorText(error)}`;
    }
  }
}

/** For what was to be read from a drive that holds its answers back. */
export function silentFile(path: string): Error {
  return new Error(`The drive of this file does not answer: ${path}.`);
}

/** For what was to be written there. */
export function silentFolder(target: string): Error {
  const folder = path.dirname(target);
  return new Error(`The drive of this folder does not answer: ${folder}. Choose another one.`);
}

function isOfSystem(error: unknown): error is SystemError {
  return error instanceof Error && 'code' in error && 'syscall' in error;
}

function isOfReading(source: string, error: SystemError): boolean {
  return error.syscall === 'read' || ('path' in error && error.path === source);
}

function isOfWriting(target: string, error: SystemError): boolean {
  const isOfOther =
    'path' in error && path.dirname(String(error.path)) !== path.dirname(path.resolve(target));
  return error.syscall !== 'read' && !isOfOther;
}
