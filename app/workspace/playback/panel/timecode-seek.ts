import { errorText } from '../../../morvane-core/error-text';
import type { TimecodePosition } from '../../control';
import type { Engine } from '../engine';
import type { Run } from '../run/run';

/** Moves running timecode along while the operator drags. */
export interface TimecodeSeek {
  /** The frame that the operator drags the timecode to, until it is there; null without a drag. */
  getPreview(): number | null;
  /** Asks for this frame. While a request is on its way, only the newest one waits. */
  seekTo(frame: number, range: TimecodePosition): Promise<void>;
  /** The operator lets go. */
  letGo(): void;
}

/** Devices apply a seek between two frames. */
const TOLERANCE_FRAMES = 1;

export function createTimecodeSeek({ services }: Pick<Engine, 'services'>, run: Run): TimecodeSeek {
  let preview: number | null = null;
  let queued: number | null = null;
  let isSending = false;
  let endHold: (() => void) | null = null;

  async function send(frame: number, source: TimecodePosition['source']): Promise<void> {
    const { control, watchdogLog, log } = services;
    const request = { source, requestedFrame: frame };
    try {
      const reportedFrame = await control.seekTimecode(run, frame);
      if (source !== 'internal' && Math.abs(reportedFrame - frame) > TOLERANCE_FRAMES) {
        const found = `${source.toUpperCase()} seek reported frame ${reportedFrame}`;
        throw new Error(`${found} instead of ${frame}`);
      }
      watchdogLog('timecode-seek-result', { ...request, ok: true, reportedFrame });
    } catch (error) {
      const text = errorText(error);
      log(`Timecode seek error: ${text}`);
      watchdogLog('timecode-seek-result', { ...request, ok: false, error: text });
    }
  }

  return {
    getPreview: () => preview,

    async seekTo(frame, { source, fromFrame, toFrame }) {
      endHold ??= services.control.holdTimecode(run);
      queued = Math.min(Math.max(fromFrame + 1, toFrame), Math.max(fromFrame, Math.round(frame)));
      preview = queued;
      if (isSending) return;
      isSending = true;
      while (queued !== null) {
        const next: number = queued;
        queued = null;
        await send(next, source);
      }
      isSending = false;
      if (!endHold) preview = null;
    },

    letGo() {
      endHold?.();
      endHold = null;
      if (!isSending) preview = null;
    },
  };
}
