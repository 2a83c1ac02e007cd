import type { PreparationStats } from '../../../bridge/requests/media';
import type { HeldCue } from './held-cues';
import { MORVANE_NATIVE_PREPARATION_ACTIVE_WINDOW } from './next-sounds';

/** What is ready for GO, for the diagnostics that the operator can copy. */
export function formatPreparationReport(
  held: readonly HeldCue[],
  stats: PreparationStats | { error: string },
): string {
  const count = (state: HeldCue['state']) => held.filter((one) => one.state === state).length;
  const { entryCount, queueLength, preparedBytes, memoryLimitBytes } =
    'error' in stats ? NO_STATS : stats;
  const lines = [
    '=== Native Audio Preparation ===',
    '',
    `Active Window: ${MORVANE_NATIVE_PREPARATION_ACTIVE_WINDOW}`,
    `Tracked Cues: ${held.length}`,
    `Preparing: ${count('preparing')}`,
    `Ready: ${count('ready')}`,
    `Failed: ${count('failed')}`,
    `Native Entries: ${entryCount}`,
    `Native Queue Length: ${queueLength}`,
    `Native Memory Used: ${megabytes(preparedBytes)}`,
    `Native Memory Limit: ${megabytes(memoryLimitBytes)}`,
  ];
  if ('error' in stats) lines.push(`Native Stats Error: ${stats.error}`);
  if (held.length > 0) lines.push('');
  for (const { cue, plan, state, error } of held) {
    const parts = [
      `Cue ${cue.number}`,
      state.charAt(0).toUpperCase() + state.slice(1),
      `${plan.targetSampleRate} Hz`,
      `${plan.outputChannels} ch`,
      `${plan.plannedMode} planned / ${plan.executionMode} active / est ${megabytes(plan.estimatedDecodedBytes)}`,
    ];
    lines.push([...parts, ...(error ? [error] : [])].join(' — '));
  }
  return lines.join('\n');
}

const NO_STATS: PreparationStats = {
  entryCount: 0,
  queueLength: 0,
  preparingCount: 0,
  preparedBytes: 0,
  memoryLimitBytes: 512 * 1024 * 1024,
};

function megabytes(bytes: number): string {
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
