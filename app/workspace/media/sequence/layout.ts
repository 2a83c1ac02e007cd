import { formatDurationPrecise } from '../../../morvane-core/time-text';
import { getTitle } from '../../cue-title';
import {
  type Cue,
  getCueDelayInSeconds,
  getCueDelayOutSeconds,
  getGroupLengths,
  getGroupPlaybackMode,
  getPlaylistTimeline,
} from '../../show-model';

/** A child where it is heard or seen, in seconds since the GO of its group. */
export interface Block {
  child: Cue;
  /** When the child itself begins, after its Delay In. */
  start: number;
  seconds: number;
  /** When the child would begin without a Delay In. */
  baseStart: number;
}

export interface Sequence {
  mode: ReturnType<typeof getGroupPlaybackMode>;
  total: number;
  /** In the order of the list. In a Random group nobody knows when each comes. */
  blocks: readonly Block[];
}

const UNKNOWN_SECONDS = 3;
const SHORTEST_SECONDS = 0.5;

export function getSequence(group: Cue, cues: readonly Cue[]): Sequence {
  const mode = getGroupPlaybackMode(group);
  const begin = getCueDelayInSeconds(group);
  const blocks = getPlaylistTimeline(group, cues).map(({ child, start, length }): Block => {
    const delayIn = getCueDelayInSeconds(child);
    const played = length - delayIn - getCueDelayOutSeconds(child);
    const baseStart = begin + (mode === 'Playlist' ? start : 0);
    return {
      child,
      baseStart,
      start: baseStart + delayIn,
      seconds: Math.max(SHORTEST_SECONDS, played || UNKNOWN_SECONDS),
    };
  });
  return { mode, blocks, total: getGroupLengths(cues).get(group)?.total ?? 0 };
}

export const SEQUENCE_ZOOM_PRESETS = [10, 25, 50, 100, 300, 600] as const;
const SEQUENCE_DEFAULT_VISIBLE_SECONDS = 30;

/** The zoom that lies `step` presets further, or the last one. */
export function stepSequenceZoom(percent: number, step: number): number {
  const now = SEQUENCE_ZOOM_PRESETS.findIndex((preset) => preset >= percent);
  const next = Math.min(SEQUENCE_ZOOM_PRESETS.length - 1, Math.max(0, now + step));
  return SEQUENCE_ZOOM_PRESETS[next] ?? 100;
}

export function getSequenceVisibleSeconds(percent: number): number {
  return (SEQUENCE_DEFAULT_VISIBLE_SECONDS * 100) / percent;
}

/** "5 min", "30 sec". */
export function formatVisibleSpan(seconds: number): string {
  return seconds >= 60 ? `${Math.round(seconds / 6) / 10} min` : `${Math.round(seconds)} sec`;
}

const STEPS: readonly [upTo: number, labelled: number, minor: number][] = [
  [15, 1, 1],
  [30, 5, 1],
  [60, 10, 2],
  [180, 30, 5],
  [600, 60, 10],
  [Number.POSITIVE_INFINITY, 300, 10],
];

export interface Tick {
  seconds: number;
  /** Empty for a small tick between labelled ones. */
  text: string;
}

/** What the ruler says over the part of the timeline that is seen. */
export function getTicks(fromSeconds: number, visibleSeconds: number): Tick[] {
  const [, labelled, minor] = STEPS.find(([upTo]) => visibleSeconds <= upTo) ?? [0, 300, 10];
  const first = Math.floor(fromSeconds / minor);
  const last = Math.ceil((fromSeconds + visibleSeconds) / minor) + 1;
  return Array.from({ length: last - first }, (_, i) => {
    const seconds = (first + i) * minor;
    return { seconds, text: seconds % labelled === 0 ? formatDurationPrecise(seconds) : '' };
  });
}

/** The timeline is turned page by page: the second at which the page of this second begins. */
export function getPageStart(seconds: number, visibleSeconds: number): number {
  return Math.floor(seconds / visibleSeconds) * visibleSeconds;
}

export function describeBlock({ child, start, seconds }: Block): string {
  const lines: [label: string, seconds: number][] = [
    ['Start', start],
    ['Duration', seconds],
    ['End', start + seconds],
    ['Pre-Wait', getCueDelayInSeconds(child)],
    ['Post-Wait', getCueDelayOutSeconds(child)],
  ];
  const times = lines.map(([label, time]) => label.padEnd(11) + formatDurationPrecise(time));
  return [getTitle(child), ...times].join('\n');
}
