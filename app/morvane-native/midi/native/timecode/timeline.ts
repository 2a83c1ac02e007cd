/** Where a session is and how it goes on, so that each thread can tell its frame at any time. */
export interface Timeline {
  frame: number;
  /** When the session was at `frame`, by `threadTime`; null while it stands still. */
  since: number | null;
  actualFps: number;
}

/** Milliseconds on a clock that all threads share. */
export const threadTime = () => Number(process.hrtime.bigint()) / 1e6;

export function frameAt({ frame, since, actualFps }: Timeline, now: number): number {
  return since === null ? frame : frame + Math.max(0, now - since) * (actualFps / 1000);
}

/** When the session reaches this frame. */
export function timeOfFrame({ frame, since, actualFps }: Timeline, reached: number): number {
  return since === null ? Number.POSITIVE_INFINITY : since + (reached - frame) * (1000 / actualFps);
}
