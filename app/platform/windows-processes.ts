import { insist, loadLibrary } from '../win32/library';
import type { RunningProcess } from './process-table';

interface Ntdll {
  NtQuerySystemInformation(
    what: number,
    answer: Uint8Array,
    size: number,
    needed: number[],
  ): number;
}
const { NtQuerySystemInformation } = loadLibrary<Ntdll>('ntdll.dll', {
  NtQuerySystemInformation: 'int32_t (int, void *, uint32_t, _Out_ uint32_t *)',
});

const PROCESSES = 5;
const TOO_SMALL = 0xc000_0004 | 0;
/** Times are in units of 100 ns. */
const SECOND = 10_000_000;

/** It is kept, since new memory of this size would hold up the main process for some milliseconds. */
let table = Buffer.alloc(1_000_000);
let reading: Promise<RunningProcess[]> | null = null;

/** The table that Windows itself keeps of all processes, asked for in another thread. */
export function listProcesses(): Promise<RunningProcess[]> {
  reading ??= read().finally(() => {
    reading = null;
  });
  return reading;
}

async function read(): Promise<RunningProcess[]> {
  const needed = [0];
  const status = await new Promise<number>((resolve, reject) =>
    NtQuerySystemInformation.async(
      PROCESSES,
      table,
      table.length,
      needed,
      (error: unknown, answer: number) => (error ? reject(error) : resolve(answer)),
    ),
  );
  if (status === TOO_SMALL) {
    table = Buffer.alloc(2 * Math.max(table.length, needed[0] ?? 0));
    return read();
  }
  insist(status);
  return readTable();
}

/** Each entry (`SYSTEM_PROCESS_INFORMATION`) begins with its distance to the next; the last has 0. */
function readTable(): RunningProcess[] {
  const processes: RunningProcess[] = [];
  for (let at = 0, next = -1; next !== 0; at += next) {
    next = table.readUInt32LE(at);
    const [user, kernel] = [table.readBigInt64LE(at + 40), table.readBigInt64LE(at + 48)];
    processes.push({
      id: table.readUInt32LE(at + 80),
      parent: table.readUInt32LE(at + 88),
      cpuSeconds: Number(user + kernel) / SECOND,
    });
  }
  return processes;
}
