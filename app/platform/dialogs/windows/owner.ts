import { loadLibrary, type Pointer } from '../../../win32/library';

interface User32 {
  SetProcessDPIAware(): number;
  GetForegroundWindow(): Pointer;
  GetWindowRect(window: Pointer, edges: Int32Array): number;
  GetWindowThreadProcessId(window: Pointer, processId: null): number;
  AttachThreadInput(thread: number, to: number, isAttached: number): number;
  CreateWindowExW(
    moreStyle: number,
    kind: string,
    title: string,
    style: number,
    x: number,
    y: number,
    width: number,
    height: number,
    ...none: null[]
  ): Pointer;
  SetLayeredWindowAttributes(window: Pointer, key: number, opacity: number, which: number): number;
  ShowWindow(window: Pointer, how: number): number;
  SetForegroundWindow(window: Pointer): number;
}

const user32 = loadLibrary<User32>('user32.dll', {
  SetProcessDPIAware: 'int ()',
  GetForegroundWindow: 'void *()',
  GetWindowRect: 'int (void *, void *)',
  GetWindowThreadProcessId: 'uint32_t (void *, void *)',
  AttachThreadInput: 'int (uint32_t, uint32_t, int)',
  CreateWindowExW:
    'void *(uint32_t, str16, str16, uint32_t, int, int, int, int, void *, void *, void *, void *)',
  SetLayeredWindowAttributes: 'int (void *, uint32_t, uint8_t, uint32_t)',
  ShowWindow: 'int (void *, int)',
  SetForegroundWindow: 'int (void *)',
});
const { GetCurrentThreadId } = loadLibrary<{ GetCurrentThreadId(): number }>('kernel32.dll', {
  GetCurrentThreadId: 'uint32_t ()',
});

/** `DPI_AWARENESS_CONTEXT_PER_MONITOR_AWARE_V2` */
const BY_EACH_DISPLAY = -4;
const TOPMOST = 0x8;
const NOT_IN_TASKBAR = 0x80;
const LAYERED = 0x8_0000;
const OPACITY = 2;
const WITHOUT_FRAME = 0x8000_0000;
const SHOWN = 5;

/** A file dialog begins so far inside the window in front, at its upper left corner. */
const INSIDE = 40;

/**
 * A window that nobody sees, for a dialog to belong to. By it the dialog opens on the display that the
 * operator works on, in front of all other windows and with the keyboard.
 */
export function createOwner(): Pointer {
  drawSharply();
  const front = user32.GetForegroundWindow();
  const edges = new Int32Array(4);
  user32.GetWindowRect(front, edges);
  const [left = 0, top = 0] = edges;
  const owner = user32.CreateWindowExW(
    TOPMOST + NOT_IN_TASKBAR + LAYERED,
    'Static',
    '',
    WITHOUT_FRAME,
    left + INSIDE,
    top + INSIDE,
    1,
    1,
    ...[null, null, null, null],
  );
  user32.SetLayeredWindowAttributes(owner, 0, 0, OPACITY);
  // This process was started without a window, and Windows applies that to the first call.
  user32.ShowWindow(owner, SHOWN);
  user32.ShowWindow(owner, SHOWN);

  // Windows gives the keyboard to nobody but whoever shares the input of the window that has it.
  const [own, other] = [GetCurrentThreadId(), user32.GetWindowThreadProcessId(front, null)];
  user32.AttachThreadInput(own, other, 1);
  user32.SetForegroundWindow(owner);
  user32.AttachThreadInput(own, other, 0);
  return owner;
}

/**
 * Dialogs follow the scale of the display on which they stand, or Windows draws them for another one,
 * and enlarges that until it is blurred.
 */
function drawSharply(): void {
  try {
    const { SetProcessDpiAwarenessContext } = loadLibrary<{
      SetProcessDpiAwarenessContext(how: number): number;
    }>('user32.dll', { SetProcessDpiAwarenessContext: 'int (intptr_t)' });
    if (SetProcessDpiAwarenessContext(BY_EACH_DISPLAY)) return;
  } catch {
    // Windows before 2017 has no such function.
  }
  // By the scale of the first display alone.
  user32.SetProcessDPIAware();
}
