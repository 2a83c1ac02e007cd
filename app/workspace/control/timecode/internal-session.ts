import type { Clock } from '../../../morvane-core/clock';
import type { TimecodeSession, TimecodeStart } from './session';

/** Timecode that only this page knows of. */
export function openInternalSession(
  clock: Pick<Clock, 'now'>,
  { startFrame, actualFps }: TimecodeStart,
): TimecodeSession {
  let from = startFrame;
  /** Null while it stands still. */
  let since: number | null = clock.now();
  const now = () => (since === null ? from : from + ((clock.now() - since) * actualFps) / 1000);

  return {
    get frame() {
      return Math.floor(now());
    },
    async pause() {
      from = now();
      since = null;
    },
    async resume() {
      since ??= clock.now();
    },
    async seek(frame) {
      from = frame;
      if (since !== null) since = clock.now();
      return frame;
    },
    follow: async () => null,
    async stop() {},
  };
}
