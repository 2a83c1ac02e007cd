/** What the operator is asked before the show stops or something is lost. */
export type Question =
  | { action: 'stopAll'; runningCount: number }
  | { action: 'deleteCue'; isGroup: boolean; name: string }
  | { action: 'deleteCuelist'; name: string; cueCount: number }
  | { action: 'exit' }
  | ({ action: 'closeUnsavedProject' } & Wording)
  /** Always asked, and only its two buttons answer. */
  | { action: 'openRecovery'; projectName: string };

export interface Wording {
  title: string;
  message: string;
  detail: string;
  confirmText: string;
}
