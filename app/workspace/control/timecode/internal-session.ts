import type { TimecodeSession } from './session';

/** Timecode that only this page knows of. It is wherever the clock of its cue is. */
export function openInternalSession(getFrame: () => number): TimecodeSession {
  return {
    get frame() {
      return getFrame();
    },
    async pause() {},
    async resume() {},
    seek: async (frame) => frame,
    follow: async () => null,
    async stop() {},
  };
}
