/*
 * Adds up the processor time that the main process and its descendants have used since the last
 * answer, and divides it by the time passed and the cores. The times by process id and the moment
 * of the answer are kept for the next one. All pages share them, so a question from one shortens
 * the interval of another.
 */
import type { Handlers } from '../bridge/operations';
import type { Clock } from '../morvane-core/clock';
import { errorText } from '../morvane-core/error-text';
import type { RunningProcess } from '../platform/process-table';

/**
 * Measures how busy the application keeps the machine: the main process with all that it started,
 * the browser too, since the last question. 100 is every core busy.
 */
export function createCpuUsage(needs: {
  clock: Pick<Clock, 'now'>;
  cores: number;
  readProcesses(): Promise<RunningProcess[]>;
}): Pick<Handlers, 'getAppCpuUsage'> {
  let before = new Map<number, number>();
  // The first answer covers the whole life of this process.
  let since = needs.clock.now() - process.uptime() * 1000;

  return {
    async getAppCpuUsage() {
      try {
        const own = withDescendants(await needs.readProcesses(), process.pid);
        const now = needs.clock.now();
        let busySeconds = 0;
        for (const { id, cpuSeconds } of own) {
          // A new process counts from 0. An id that went to a younger process could give less than
          // before, which must not be subtracted.
          busySeconds += Math.max(0, cpuSeconds - (before.get(id) ?? 0));
        }
        // 3 s of work within 2 s on 4 cores are 3 / 2 / 4 = 0.375, so 38 percent.
        const share = busySeconds / ((now - since) / 1000) / needs.cores;
        before = new Map(own.map(({ id, cpuSeconds }) => [id, cpuSeconds]));
        since = now;
        // Without any time passed, 0 / 0 is NaN and becomes 0.
        return { ok: true, percent: Math.round(Math.min(1, share || 0) * 100) };
      } catch (error) {
        // `before` and `since` stay as they were, so the next answer covers this interval too.
        return { ok: false, error: errorText(error) };
      }
    },
  };
}

function withDescendants(processes: readonly RunningProcess[], id: number): RunningProcess[] {
  const own = new Set([id]);
  // Goes through the list until a pass adds nothing, since a child can stand before its parent.
  for (let before = 0; before < own.size; ) {
    before = own.size;
    for (const process of processes) if (own.has(process.parent)) own.add(process.id);
  }
  return processes.filter((process) => own.has(process.id));
}
