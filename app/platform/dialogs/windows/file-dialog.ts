/*
 * Shows Windows' own file dialogs by calling COM objects through koffi, with no program in
 * between. Both exported functions go the same way: create the dialog, prepare it, show it, and
 * read the result only once it is confirmed. The method tables describe how the objects are laid
 * out. Pointers are handled inside callbacks of `use`, so that callers get plain paths.
 */
import koffi from 'koffi';
import { insist, loadLibrary, type Pointer, Refusal } from '../../../win32/library';
import {
  createObject,
  idOf,
  methodsInOrder,
  NUMBER,
  notCalled,
  OWN_TEXT,
  order,
  POINTER,
  question,
  TEXT,
  use,
} from '../../../win32/objects';
import type { Start } from '../dialog-program';
import type { FileFilter, OpenDialogOptions, SaveDialogOptions } from '../dialogs';

/** The dialogs in which files are chosen. Their objects' methods have Windows' own names. */

const fileType = koffi.struct({ name: TEXT, patterns: TEXT });

/**
 * A COM method is found by its place in the table, not by its name, so the unused ones stay as
 * `notCalled` to keep the count right. Leaving one out would make the later names call their
 * neighbours.
 */
const fileDialog = methodsInOrder({
  Show: order<[owner: Pointer]>(POINTER),
  SetFileTypes: order<[count: number, types: { name: string; patterns: string }[]]>(
    NUMBER,
    koffi.pointer(fileType),
  ),
  SetFileTypeIndex: notCalled,
  GetFileTypeIndex: notCalled,
  Advise: notCalled,
  Unadvise: notCalled,
  SetOptions: order<[options: number]>(NUMBER),
  GetOptions: question<[], number>(NUMBER),
  SetDefaultFolder: notCalled,
  SetFolder: order<[folder: Pointer]>(POINTER),
  GetFolder: notCalled,
  GetCurrentSelection: notCalled,
  SetFileName: order<[name: string]>(TEXT),
  GetFileName: notCalled,
  SetTitle: order<[title: string]>(TEXT),
  SetOkButtonLabel: notCalled,
  SetFileNameLabel: notCalled,
  GetResult: question<[], Pointer>(POINTER),
  AddPlace: notCalled,
  SetDefaultExtension: order<[extension: string]>(TEXT),
  Close: notCalled,
  SetClientGuid: notCalled,
  ClearClientData: notCalled,
  SetFilter: notCalled,
  /** Only a dialog for opening has this one. */
  GetResults: question<[], Pointer>(POINTER),
});

/** A file or a folder. */
const item = methodsInOrder({
  BindToHandler: notCalled,
  GetParent: notCalled,
  GetDisplayName: question<[form: number], string>(OWN_TEXT, NUMBER),
});

const items = methodsInOrder({
  BindToHandler: notCalled,
  GetPropertyStore: notCalled,
  GetPropertyDescriptionList: notCalled,
  GetAttributes: notCalled,
  GetCount: question<[], number>(NUMBER),
  GetItemAt: question<[index: number], Pointer>(POINTER, NUMBER),
});

const PATH = 0x8005_8000;
const ON_DISK = 0x40;
/**
 * Combined as bits with the other options: `files` adds 0x40 | 0x200 = 0x240 to those already set.
 */
const choices = { file: 0, files: 0x200, folder: 0x20 };
/**
 * A positive number here, 2147943623. The same bits read as a signed 32-bit number are negative
 * and would not match in isConfirmed.
 */
const DISMISSED = 0x8007_04c7;

/** Null when the operator gives up. */
export function chooseFiles(
  { title, filters, choose }: OpenDialogOptions,
  start: Start,
  owner: Pointer,
): string[] | null {
  const kind = 'DC1C5A9C-E88A-4DDE-A5A1-60F82A20AEF7';
  return use(createObject(kind, 'D57C7288-D4AD-4768-BE02-9D969532D960'), (dialog) => {
    prepare(dialog, title, filters, start, choices[choose]);
    if (!isConfirmed(dialog, owner)) return null;
    // The count is asked first, then the items from 0 to count - 1. Each is used on its own and
    // leaves only its path, in the order of the array.
    return use(fileDialog.GetResults(dialog), (chosen) =>
      Array.from({ length: items.GetCount(chosen) }, (_, index) =>
        use(items.GetItemAt(chosen, index), pathOf),
      ),
    );
  });
}

/** Null when the operator gives up, or keeps the file that stands there. */
export function chooseNewFile(
  { title, filters = [] }: SaveDialogOptions,
  start: Start,
  owner: Pointer,
): string | null {
  const kind = 'C0B4E2F3-BA21-4773-8DBA-335EC946EB8B';
  return use(createObject(kind, '84BCCD23-5FDE-4CDB-AEA4-AF64B83D78AB'), (dialog) => {
    prepare(dialog, title, filters, start, 0);
    // With it Windows itself asks about the file that the name stands for once it is complete.
    const [extension] = filters[0]?.extensions ?? [];
    if (extension) fileDialog.SetDefaultExtension(dialog, extension);
    return isConfirmed(dialog, owner) ? use(fileDialog.GetResult(dialog), pathOf) : null;
  });
}

function prepare(
  dialog: Pointer,
  title: string,
  filters: readonly FileFilter[] = [],
  start: Start,
  options: number,
): void {
  // Reads the options first to keep those that Windows sets by default; a save dialog's question
  // before it replaces a file is one of them.
  fileDialog.SetOptions(dialog, fileDialog.GetOptions(dialog) | ON_DISK | options);
  fileDialog.SetTitle(dialog, title);
  if (filters.length > 0) {
    const types = filters.map(({ name, extensions }) => ({
      name,
      patterns: extensions.map((one) => `*.${one}`).join(';'),
    }));
    fileDialog.SetFileTypes(dialog, types.length, types);
  }
  if (start.name) fileDialog.SetFileName(dialog, start.name);
  try {
    // The one step whose failure is swallowed. It comes last, so title, types and name are set by
    // then.
    use(itemAt(start.folder), (folder) => fileDialog.SetFolder(dialog, folder));
  } catch {
    // Its path may be too long for the Explorer. The dialog begins elsewhere then.
  }
}

function isConfirmed(dialog: Pointer, owner: Pointer): boolean {
  try {
    // Returns once the dialog has closed. A dismissal arrives as a thrown Refusal rather than as a
    // result, so only that code is turned into false.
    fileDialog.Show(dialog, owner);
    return true;
  } catch (error) {
    if (error instanceof Refusal && error.code === DISMISSED) return false;
    throw error;
  }
}

const pathOf = (one: Pointer) => item.GetDisplayName(one, PATH);

interface Shell32 {
  SHCreateItemFromParsingName(path: string, context: null, by: Buffer, found: Pointer[]): number;
}
const shell32 = loadLibrary<Shell32>('shell32.dll', {
  SHCreateItemFromParsingName: 'int32_t (str16, void *, void *, _Out_ void **)',
});

function itemAt(path: string): Pointer {
  const found = [0n];
  const by = idOf('43826D1E-E718-42EE-BC55-A1E261C37BFE');
  // The call writes the pointer into the first element of `found`. Its result code is checked
  // before that element is read, which would still be 0n if nothing was written.
  insist(shell32.SHCreateItemFromParsingName(path, null, by, found));
  return found[0] as Pointer;
}
