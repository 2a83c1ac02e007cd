import type { Needs } from '../services';

/** Hands on what the pages of the video outputs report. */
export function bindVideoEvents({ bridge, video, log }: Needs<'bridge' | 'video' | 'log'>): void {
  bridge.onVideoOutputStatus((report) => {
    video.handleStatus(report);
    if (report.type === 'vu') return;
    log(`Video output: ${report.type}${'error' in report ? ` - ${report.error}` : ''}`);
  });
  bridge.onVideoOutputWaiting((waiting) => video.handleWaiting(waiting));
  bridge.onVideoOutputEnded((report) => video.handleEnded(report));
  bridge.onVideoOutputError((report) => {
    if (report.details) log(`Video output: ${report.details}`);
    video.handleError(report);
  });
}
