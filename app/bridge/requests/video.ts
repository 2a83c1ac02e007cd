import { type AnyRecord, type Result, request } from '../request';

export interface VideoDisplay {
  id: number;
  /** Counted from 1. */
  index: number;
  label: string;
  isPrimary: boolean;
  bounds: { x: number; y: number; width: number; height: number };
}

/** Where on an output pictures stand, and what covers them. */
export interface VideoGeometry {
  width: number;
  height: number;
  zones: AnyRecord[];
  masks: AnyRecord[];
  layers: AnyRecord[];
}

export interface VideoPlay extends VideoGeometry {
  /** The output id, by which commands and reports name this source. */
  id: string;
  src: string;
  file: string;
  startAtSeconds: number;
  volume: number;
  output: string;
  route: string;
  outputProfileId: string;
  layout: VideoGeometry & { outputId: string | null; outputName: string };
  playbackMode: 'video-wall' | 'duplicate-zones' | 'selected-zones';
  selectedZoneIds: string[];
  audioSinkId: string;
  audioOutputDeviceId: string;
  /** The picture plays without its sound: there is none, or the native engine plays it. */
  browserAudioMuted: boolean;
  /** Load, go to the start and wait for `resume`. */
  deferPlay: boolean;
  loopEnabled: boolean;
  loopIn: number;
  loopOut: number;
  groupLaunchId: string;
  groupLaunchExpectedCount: number;
  groupLaunchMember: boolean;
  allowSilentVideoOnAudioRouteFailure?: true;
}

/** `id` is an output id, or "all". */
export type VideoCommand =
  | { command: 'pause' | 'resume' | 'stop' | 'close'; id: string }
  | { command: 'volume'; id: string; volume: number }
  | { command: 'seek'; id: string; seconds: number; play?: boolean }
  | { command: 'set-loop-state'; id: string; enabled: boolean; loopIn: number; loopOut: number }
  | {
      command: 'release-group-launch';
      id: 'all';
      groupLaunchId: string;
      reason: 'all-ready' | 'timeout';
    }
  | ({ command: 'layout'; id: string; layout?: VideoGeometry } & Partial<VideoGeometry>)
  | { command: 'test-pattern-stop' };

export interface TestPattern extends VideoGeometry {
  id: string;
  name: string;
  output: string;
  resolution: string;
  pattern: string;
  renderingDevice: string;
  selectedMaskId: string | null;
  editorOverlay: AnyRecord | null;
}

type TestPatterns = TestPattern | TestPattern[] | { outputs: TestPattern[] };

/** What became of one output's pattern. */
export type TestPatternResult =
  | { ok: true; id: string | null; output?: string }
  | { ok: false; skipped: true; id: string | null; output: string; reason: 'display-not-found' };

/** What the main process adds for the page that shows the picture. */
interface Rendering {
  renderingDevice: 'automatic' | 'high' | 'power';
  renderingDeviceLabel: string;
}

/** What only the pages of video outputs hear. */
export interface VideoOutputEvents {
  'video-output-play': VideoPlay & Rendering & { displayId: string };
  'video-output-command': VideoCommand;
  'video-output-test-pattern': TestPattern & Rendering & { mode: 'test-pattern' };
  'video-output-test-pattern-update': TestPattern & { mode: 'test-pattern' };
}

export interface VideoStatus {
  id: string;
  type: string;
  /** Seconds of the source's media. */
  duration?: number;
  currentTime?: number;
  [detail: string]: unknown;
}

/** All that the page of a video output can say; the workspace hears it under the same names. */
export interface VideoReports {
  'video-output-status': VideoStatus;
  'video-output-error': { id: string; error: string };
  'video-output-ended': { id: string };
}

export const videoReports = [
  'video-output-status',
  'video-output-error',
  'video-output-ended',
] as const satisfies (keyof VideoReports)[];

export const videoRequests = {
  getVideoDisplays: request<
    { ok: true; displays: VideoDisplay[] } | { ok: false; error: string; displays: [] }
  >((error) => ({ ok: false, error, displays: [] }))('get-video-displays', () => []),
  playVideoOutput: request<Result>()('video-output-play', (payload: VideoPlay) => [payload]),
  /** `routed` false: no open output plays that cue. */
  commandVideoOutput: request<Result<{ routed?: boolean }>>()(
    'video-output-command',
    (command: VideoCommand) => [command],
  ),
  showVideoTestPattern: request<Result<{ results: TestPatternResult[]; windowCount: number }>>()(
    'video-output-test-pattern',
    (patterns: TestPatterns) => [patterns],
  ),
  updateVideoTestPattern: request<Result<{ results: TestPatternResult[] }>>()(
    'video-output-test-pattern-update',
    (patterns: TestPatterns) => [patterns],
  ),
  stopVideoTestPattern: request<Result>()('video-output-test-pattern-stop', () => []),
};
