/** Notes a step on the way to an answer. The main process copies these lines into its own log. */
export function confirmTrace(stage: string, details?: unknown): void {
  const text = details === undefined ? '' : ` ${JSON.stringify(details)}`;
  console.log(`[CONFIRM] ${stage}${text}`);
}
