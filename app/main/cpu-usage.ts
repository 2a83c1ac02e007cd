import type { Result } from '../bridge/operations';

export interface CpuUsage {
  /** 100 is the whole machine busy with the application's processes since the last question. */
  'get-app-cpu-usage'(): Promise<Result<{ percent: number }>>;
}

export function createCpuUsage(): CpuUsage {
  return { 'get-app-cpu-usage': async () => ({ ok: true, percent: 0 }) };
}
