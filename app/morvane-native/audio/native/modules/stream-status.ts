/*
 * Joins two readings of the engine, its meters and the stream as the named engine sees it, into
 * one flat status record. The basic fields are there in every state; `detailsOf` adds the rest
 * according to the state.
 */
import type { NativeStreamStatus } from '../../../../bridge/requests/audio-devices';
import type { AudioEngine } from '../engine/audio-engine';
import type { EngineName, StreamView } from '../engine/stream';
import { SAMPLE_RATE } from '../mixer/rate';
import { inNumbers, type StreamState } from '../worker/stream-state';

const statuses: Record<StreamView['state'], string> = {
  closed: 'stream_closed',
  lost: 'error',
  open: 'stream_open',
  running: 'stream_running',
};

/** The stream as it is now, as both engines tell it. */
export function streamStatus(engine: AudioEngine, name: EngineName): NativeStreamStatus {
  const meters = engine.meters();
  const view = engine.stream.seenBy(name);
  // Every operation answers with this record. With a spread at its beginning, building it would
  // take thirty times as long.
  return {
    ok: view.state !== 'lost',
    backend: name,
    status: statuses[view.state],
    available: true,
    playbackEnabled: true,
    dormant: view.state !== 'running',
    opened: 'endpoint' in view,
    started: view.state === 'running',
    sampleRate: SAMPLE_RATE,
    ...detailsOf(view, meters),
  };
}

function detailsOf(view: StreamView, meters: StreamState | null): Partial<NativeStreamStatus> {
  // A lost stream tells its error and no measurements. A closed one, or one without meters, adds
  // nothing, so readers must expect these fields to be missing.
  if (view.state === 'lost') return { lastError: view.error };
  if (view.state === 'closed' || !meters) return {};
  const { id, channels } = view.endpoint;
  const { numbers, peaks, rms } = meters;
  const [left = 0, right = 0] = peaks;
  // Only the endpoint's own channels count, and a peak above full scale is told as 1: 1.3 becomes
  // 1.
  const outputs = Array.from(peaks.subarray(0, channels), (peak) => Math.min(1, peak));
  // The lead is in frames, so dividing it by the sample rate gives the latency in seconds: 960
  // frames at 48000 Hz are 0.02.
  const lead = numbers[inNumbers.lead] ?? 0;
  return {
    deviceId: id,
    channelCount: channels,
    bitsPerSample: 32,
    bufferSize: lead,
    latency: lead / SAMPLE_RATE,
    nativeMixPeak: Math.max(0, ...outputs),
    nativeMixPeakL: Math.min(1, left),
    nativeMixPeakR: Math.min(1, right),
    nativeMixRms: Math.min(1, Math.max(...rms.subarray(0, channels))),
    nativeOutputLevels: outputs,
    nativeMixedVoiceCount: numbers[inNumbers.soundingVoices] ?? 0,
    nativeGapCount: numbers[inNumbers.gaps] ?? 0,
  };
}
