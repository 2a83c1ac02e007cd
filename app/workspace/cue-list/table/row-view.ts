import { formatDuration } from '../../../morvane-core/time-text';
import type { WaveformScan } from '../../media';
import type { ActiveCue } from '../../playback';
import {
  type Cue,
  type CueRuntimeState,
  cueLoopIsEnabled,
  getCueDelayInSeconds,
  getCueDelayOutSeconds,
  getCueTypeIcon,
  getDurationDisplay,
  getGroupLoopCount,
  getRowColor,
  getTotalSeconds,
  isGroupCue,
  isNonPlayableCue,
} from '../../show-model';
import type { CueWarning } from '../problems/warnings';

/** What a row shows, in plain texts: rows with equal ones look the same. */
export interface RowView {
  selected: 'selected' | 'cue-selected' | '';
  isDisabled: boolean;
  isSection: boolean;
  color: string;
  /** How many groups the cue stands in. */
  depth: number;
  /** How the cue runs, as a sign, a class and a text for the tooltip. */
  transport: string;
  transportClass: string;
  message: string;
  /** What keeps the cue from playing; empty when nothing does. */
  warnings: string;
  /** How far the work on the cue's waveform is; empty when it is done. */
  scan: string;
  type: string;
  number: string;
  name: string;
  /** Whether what a group holds is hidden; empty for other cues. */
  fold: 'open' | 'folded' | '';
  target: string;
  delayIn: string;
  duration: string;
  delayOut: string;
  follow: string;
  followTitle: string;
}

/** What is known of a cue beside its own fields. */
export interface RowSurroundings {
  selected: RowView['selected'];
  state: CueRuntimeState;
  message: string;
  active: Pick<ActiveCue, 'pausedAt' | 'phase'> | undefined;
  warnings: readonly CueWarning[];
  scan: WaveformScan | null;
  target: string;
  /** What a Random group plays now: the group is as long as that. */
  playing: Cue | null;
  /** The cue stands in a group that plays its cues one after the other. */
  isInPlaylist: boolean;
}

export function getRowView(cue: Cue, around: RowSurroundings): RowView {
  const isSection = isNonPlayableCue(cue);
  const { warnings } = around;
  return {
    selected: around.selected,
    isDisabled: cue.armed === false,
    isSection,
    color: getRowColor(cue.color),
    depth: cue.level ?? 0,
    transport: isSection ? '' : getCueTransportIcon(around),
    transportClass: getTransportClass(around),
    message: around.message,
    warnings: warnings.map(({ message, title }) => message || title || 'Cue warning').join(' / '),
    scan: getScanText(around.scan),
    type: getCueTypeIcon(cue),
    number: cue.number,
    name: cue.name,
    fold: isGroupCue(cue) ? (cue.collapsed ? 'folded' : 'open') : '',
    target: around.target,
    delayIn: isSection ? '' : getDelayInText(cue),
    duration: isSection ? '' : getDurationText(cue, around.playing),
    delayOut: isSection ? '' : formatDuration(getCueDelayOutSeconds(cue)),
    ...getFollowDisplay(cue, around.isInPlaylist),
  };
}

export function isSameView(one: RowView, other: RowView): boolean {
  for (const field in one) {
    if (one[field as keyof RowView] !== other[field as keyof RowView]) return false;
  }
  return true;
}

export function getDelayInText(cue: Cue): string {
  return formatDuration(getCueDelayInSeconds(cue));
}

function getDurationText(cue: Cue, playing: Cue | null): string {
  return playing ? formatDuration(getTotalSeconds(playing)) : getDurationDisplay(cue);
}

function getScanText(scan: WaveformScan | null): string {
  if (scan?.state === 'queued') return 'Waveform queued';
  return scan?.state === 'scanning' ? `Scanning waveform ${scan.progress}%` : '';
}

function getCueTransportIcon({ state, active }: RowSurroundings): string {
  if (state === 'ERROR') return '❗';
  if (state === 'PREPARING') return '⏳';
  if (state === 'STOPPING') return '⏳ ■';
  if (!active) return '';
  return active.pausedAt === null ? '▶' : '⏸';
}

function getTransportClass({ state, active }: RowSurroundings): string {
  if (['ERROR', 'PREPARING', 'STOPPING'].includes(state)) {
    return `cue-state-${state.toLowerCase()}`;
  }
  if (!active) return '';
  if (active.pausedAt !== null) return 'is-paused';
  return active.phase === 'delay-in' ? 'is-waiting' : '';
}

function getFollowDisplay(cue: Cue, isInPlaylist: boolean) {
  if (isNonPlayableCue(cue)) return { follow: '', followTitle: 'Section divider' };
  if (cue.type === 'Release') return { follow: 'R', followTitle: 'Release loop cue' };
  const loops = isGroupCue(cue) ? getGroupLoopCount(cue) !== 1 : cueLoopIsEnabled(cue);
  const follows = cue.autoFollow || isInPlaylist;
  if (loops && follows) return { follow: '✓↻', followTitle: 'Follow + Loop' };
  if (loops) return { follow: '↻', followTitle: 'Loop' };
  if (follows) return { follow: '✓', followTitle: 'Follow' };
  return { follow: '✗', followTitle: 'No Follow' };
}
