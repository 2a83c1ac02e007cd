import path from 'node:path';
import koffi from 'koffi';
import { insist, loadLibrary, type Pointer } from '../../../win32/library';
import { TEXT } from '../../../win32/objects';
import type { MessageBoxOptions } from '../dialogs';

const button = koffi.pack({ id: 'int', text: TEXT });
/** What a box of Windows can have (`TASKDIALOGCONFIG`). */
const box = koffi.pack('TaskDialog', {
  size: 'uint32_t',
  owner: 'void *',
  instance: 'void *',
  flags: 'uint32_t',
  commonButtons: 'uint32_t',
  title: TEXT,
  icon: 'intptr_t',
  instruction: TEXT,
  content: TEXT,
  buttonCount: 'uint32_t',
  buttons: koffi.pointer(button),
  defaultButton: 'int',
  radioCount: 'uint32_t',
  radios: 'void *',
  defaultRadio: 'int',
  verification: TEXT,
  expanded: TEXT,
  expandedLabel: TEXT,
  collapsedLabel: TEXT,
  footerIcon: 'intptr_t',
  footer: TEXT,
  callback: 'void *',
  callbackData: 'intptr_t',
  width: 'uint32_t',
});

interface Kernel32 {
  CreateActCtxW(manifest: { size: number; file: string }): Pointer;
  ActivateActCtx(context: Pointer, cookie: number[]): number;
}
interface Comctl32 {
  TaskDialogIndirect(box: object, pressed: number[], radio: null, verified: null): number;
}

const ESCAPE_ANSWERS = 0x8;
/** Windows has no sign of its own for a question. */
const icons = { info: 0xfffd, question: 0xfffd, warning: 0xffff, error: 0xfffe };
/** Escape and the cross press the button with this id. */
const CANCEL = 2;
const OTHER = 100;

/** Answers the index of the button. */
export function showBox(options: MessageBoxOptions, owner: Pointer): number {
  const { kind, title, message, detail, buttons, defaultId, cancelId } = options;
  const ids: number[] = buttons.map((_, index) => (index === cancelId ? CANCEL : OTHER));
  const pressed = [0];
  insist(
    loadControls().TaskDialogIndirect(
      {
        size: box.size,
        owner,
        flags: ESCAPE_ANSWERS,
        title,
        icon: icons[kind],
        instruction: message,
        content: detail,
        buttonCount: buttons.length,
        // A single ampersand would mark a key that presses the button.
        buttons: buttons.map((text, i) => ({ id: ids[i], text: text.replaceAll('&', '&&') })),
        defaultButton: ids[defaultId],
      },
      pressed,
      null,
      null,
    ),
  );
  return ids.indexOf(pressed[0] ?? CANCEL);
}

const manifest = koffi.struct('Manifest', {
  size: 'uint32_t',
  flags: 'uint32_t',
  file: TEXT,
  processor: 'uint16_t',
  language: 'uint16_t',
  folder: TEXT,
  resource: TEXT,
  application: TEXT,
  module: 'void *',
});

/** Windows hands out its newer controls, of which this box is one, to whoever asks by a manifest. */
function loadControls(): Comctl32 {
  const kernel32 = loadLibrary<Kernel32>('kernel32.dll', {
    CreateActCtxW: 'void *(Manifest *)',
    ActivateActCtx: 'int (void *, _Out_ uintptr_t *)',
  });
  const file = path.join(import.meta.dirname, 'common-controls.manifest');
  kernel32.ActivateActCtx(kernel32.CreateActCtxW({ size: manifest.size, file }), [0]);
  return loadLibrary<Comctl32>('comctl32.dll', {
    TaskDialogIndirect: 'int32_t (TaskDialog *, _Out_ int *, void *, void *)',
  });
}
