import { type Cue, cueLoopIsEnabled, getDurationSeconds } from '../show-model';

/** Which part of its media a cue plays. Everything is in seconds of the media. */
export interface CueEditorModel {
  duration: number;
  inSeconds: number;
  outSeconds: number;
  /** From In to Out, over and over. */
  fullLoop: boolean;
  /** Between In and Out, in their order there. */
  markers: {
    /** Its place in the cue's own list. */
    sourceIndex: number;
    /** Where the stretch begins that the marker repeats. */
    regionStartSeconds: number;
    seconds: number;
    /** How often it is repeated, -1 without end. */
    loopCount: number;
  }[];
}

const SHORTEST_SECONDS = 0.02;

/** Null for what isn't an Audio cue, or has no known length. */
export function getCueEditorRuntimeModel(cue: Cue): CueEditorModel | null {
  const duration = getDurationSeconds(cue);
  if (cue.type !== 'Audio' || duration <= 0) return null;
  const stored = cue.cueEditorMarkers;
  const points = [percentOf(stored?.in, 0), percentOf(stored?.out, 100)];
  const [from, to] = [Math.min(...points), Math.max(...points)];
  const secondsAt = (percent: number) => (duration * percent) / 100;
  const inSeconds = secondsAt(from);

  let regionStartSeconds = inSeconds;
  const listed: readonly unknown[] = Array.isArray(stored?.markers) ? stored.markers : [];
  const markers = (listed as readonly { percent?: unknown; loopCount?: unknown }[])
    .map((marker, sourceIndex) => ({
      sourceIndex,
      percent: percentOf(marker?.percent, 0),
      loopCount: Math.trunc(Number(marker?.loopCount)) || 0,
    }))
    .filter(({ percent }) => percent > from && percent < to)
    .sort((one, other) => one.percent - other.percent)
    .map(({ sourceIndex, percent, loopCount }) => {
      const marker = { sourceIndex, regionStartSeconds, seconds: secondsAt(percent), loopCount };
      regionStartSeconds = marker.seconds;
      return marker;
    });

  return {
    duration,
    inSeconds,
    outSeconds: Math.max(secondsAt(to), Math.min(duration, inSeconds + SHORTEST_SECONDS)),
    fullLoop: cueLoopIsEnabled(cue),
    markers,
  };
}

/** Shows may hold anything in here. */
function percentOf(stored: unknown, fallback: number): number {
  const percent = stored === undefined ? Number.NaN : Number(stored);
  return Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : fallback;
}
