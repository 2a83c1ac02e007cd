import koffi from 'koffi';
import { loadLibrary } from '../win32/library';
import { TEXT } from '../win32/objects';

/** What the shell is to do (`SHELLEXECUTEINFOW`). */
const order = koffi.struct('ShellOrder', {
  size: 'uint32_t',
  flags: 'uint32_t',
  owner: 'void *',
  verb: TEXT,
  target: TEXT,
  parameters: TEXT,
  folder: TEXT,
  show: 'int',
  outcome: 'intptr_t',
  idList: 'void *',
  kind: TEXT,
  kindKey: 'void *',
  hotKey: 'uint32_t',
  icon: 'void *',
  process: 'void *',
});
const { ShellExecuteExW } = loadLibrary<{ ShellExecuteExW(order: object): number }>('shell32.dll', {
  ShellExecuteExW: 'int (_Inout_ ShellOrder *)',
});

const DONE_ON_RETURN = 0x100;
const WITHOUT_BOXES = 0x400;
const AS_USUAL = 1;

const refusals: Record<number, string> = {
  2: 'There is no such file.',
  3: 'There is no such folder.',
  5: 'It was not allowed.',
  31: 'No program is meant for it.',
};

/**
 * Opens a folder, an address or an installer as by a double click. Windows may ask for rights first, so
 * this waits in another thread.
 */
export async function openByShell(target: string): Promise<void> {
  const given = {
    size: order.size,
    flags: DONE_ON_RETURN + WITHOUT_BOXES,
    target,
    show: AS_USUAL,
    outcome: 0,
  };
  const isDone = await new Promise<number>((resolve, reject) =>
    ShellExecuteExW.async(given, (error: unknown, answer: number) =>
      error ? reject(error) : resolve(answer),
    ),
  );
  if (isDone) return;
  const why = refusals[given.outcome] ?? `Its reason is ${given.outcome}.`;
  throw new Error(`Windows did not open ${target}. ${why}`);
}
