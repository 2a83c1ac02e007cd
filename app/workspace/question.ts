/** What the operator is asked before the show stops or something is lost. */
export type Question =
  /** `isOver` tells that nothing runs any more. */
  | { action: 'stopAll'; runningCount: number; isOver?: AbortSignal }
  | { action: 'deleteCue'; isGroup: boolean; name: string }
  | { action: 'deleteCuelist'; name: string; cueCount: number }
  /** The open show is to end. What was agreed to isn't asked about again. */
  | { action: 'leave'; way: WayOut; agreed?: Agreement }
  /** Always asked, and only its two buttons answer. */
  | { action: 'openRecovery'; projectName: string };

/** The commands that end the open show. */
export type WayOut =
  'New Project' | 'Open Project' | 'Import Tavolen Package' | 'Close Project' | 'Exit';

/** The operator has agreed to leave the open show by this way. */
export interface Agreement {
  way: WayOut;
  /** When the command was given. */
  askedAt: number;
  /** Its changes up to this one may be lost. */
  changes: number;
  /** Cues ran then, and may be stopped. */
  stopsCues: boolean;
}

/** What ends with the open show, and hasn't been agreed to. */
export interface Stakes {
  isUnsaved: boolean;
  runningCount: number;
}

export function findStakes(
  file: { saved: boolean; changes: number },
  running: readonly unknown[],
  agreed?: Agreement,
): Stakes {
  return {
    isUnsaved: !file.saved && file.changes !== agreed?.changes,
    runningCount: agreed?.stopsCues ? 0 : running.length,
  };
}
