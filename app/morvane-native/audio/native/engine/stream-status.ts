import type { StreamStatus } from '../../../../bridge/requests/sound-stream';
import { SAMPLE_RATE } from '../mixer/rate';
import { inNumbers, type StreamState } from '../worker/stream-state';
import type { StreamView } from './stream';

const statuses: Record<StreamView['state'], string> = {
  closed: 'stream_closed',
  lost: 'error',
  open: 'stream_open',
  running: 'stream_running',
};

/** The stream as it is now. Pages ask for this with each drawing of their meters. */
export function streamStatus(view: StreamView, meters: StreamState | null): StreamStatus {
  return {
    ok: view.state !== 'lost',
    status: statuses[view.state],
    opened: 'endpoint' in view,
    started: view.state === 'running',
    sampleRate: SAMPLE_RATE,
    ...detailsOf(view, meters),
  };
}

function detailsOf(view: StreamView, meters: StreamState | null): Partial<StreamStatus> {
  if (view.state === 'lost') {
    return { lastError: view.error, error: view.error, deviceId: view.before?.endpoint.id };
  }
  if (view.state === 'closed' || !meters) return {};
  const { id, channels } = view.endpoint;
  const { numbers, peaks } = meters;
  const outputs = Array.from(peaks.subarray(0, channels), (peak) => Math.min(1, peak));
  const lead = numbers[inNumbers.lead] ?? 0;
  return {
    deviceId: id,
    channelCount: channels,
    bitsPerSample: 32,
    bufferSize: lead,
    latency: lead / SAMPLE_RATE,
    nativeMixPeak: Math.max(0, ...outputs),
    nativeOutputLevels: outputs,
    nativeMixedVoiceCount: numbers[inNumbers.soundingVoices] ?? 0,
    nativeGapCount: numbers[inNumbers.gaps] ?? 0,
  };
}
