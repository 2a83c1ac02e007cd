import type { VideoStatus } from '../../bridge/requests/video';
import type { Needs } from '../services';

/** What a film that loops tells at each turn, and what it measures: after hours the log had no other lines. */
const REPEATED: readonly VideoStatus['type'][] = [
  'playing',
  'seeked',
  'loop',
  'composition-performance',
];

/** Hands on what the pages of the video outputs report. */
export function bindVideoEvents({
  bridge,
  video,
  log,
  watchdogLog,
}: Needs<'bridge' | 'video' | 'log' | 'watchdogLog'>): void {
  bridge.onVideoOutputStatus((report) => {
    video.handleStatus(report);
    if (report.type === 'vu') return;
    if (REPEATED.includes(report.type)) watchdogLog('video-output-status', { status: report });
    else log(`Video output: ${report.type}${'error' in report ? ` - ${report.error}` : ''}`);
  });
  bridge.onVideoOutputWaiting((waiting) => video.handleWaiting(waiting));
  bridge.onVideoOutputEnded((report) => video.handleEnded(report));
  bridge.onVideoOutputError((report) => {
    if (report.details) log(`Video output: ${report.details}`);
    video.handleError(report);
  });
}
