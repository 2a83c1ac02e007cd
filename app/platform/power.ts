import { loadLibrary } from '../win32/library';

const { SetThreadExecutionState } = loadLibrary<{ SetThreadExecutionState(state: number): number }>(
  'kernel32.dll',
  { SetThreadExecutionState: 'uint32_t (uint32_t)' },
);

const FROM_NOW_ON = 0x8000_0000;
const SYSTEM = 1;
const DISPLAY = 2;

/** Whether Windows keeps the display and the machine awake, for as long as the calling thread lives. */
export function requireDisplay(isRequired: boolean): void {
  const what = isRequired ? SYSTEM + DISPLAY : 0;
  if (SetThreadExecutionState(FROM_NOW_ON + what) === 0) throw new Error('Windows refuses it.');
}
