import type { VideoStatus } from '../../bridge/requests/video';
import type { Needs } from '../services';

/** What a film that loops tells at each turn, and what it measures: after hours the log had no other lines. */
const REPEATED: readonly VideoStatus['type'][] = [
  'playing',
  'seeked',
  'loop',
  'composition-performance',
];

/** How often the displays are looked at: a projector may be switched on or off at any time. */
const DISPLAYS_MS = 1000;

/** Hands on what the pages of the video outputs report, and which displays there are. */
export function bindVideoEvents({
  bridge,
  clock,
  show,
  video,
  log,
  watchdogLog,
}: Needs<'bridge' | 'clock' | 'show' | 'video' | 'log' | 'watchdogLog'>): void {
  bridge.onVideoOutputStatus((report) => {
    video.handleStatus(report);
    if (report.type === 'vu') return;
    if (REPEATED.includes(report.type)) watchdogLog('video-output-status', { status: report });
    else log(`Video output: ${report.type}${'error' in report ? ` - ${report.error}` : ''}`);
  });
  bridge.onVideoOutputEnded((report) => video.handleEnded(report));
  bridge.onVideoOutputError((report) => {
    if (report.details) log(`Video output: ${report.details}`);
    video.handleError(report);
  });

  async function lookForDisplays(): Promise<void> {
    const hasFilms = show.lists.some(({ cues }) => cues.some(({ type }) => type === 'Video'));
    // A browser that knows of none says so at GO.
    const reply = hasFilms ? await bridge.getVideoDisplays().catch(() => null) : null;
    if (reply?.ok) video.handleDisplays(reply.displays);
    clock.after(DISPLAYS_MS, lookForDisplays);
  }
  void lookForDisplays();
}
