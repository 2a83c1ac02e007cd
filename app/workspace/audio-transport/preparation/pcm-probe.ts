import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { getNativeAudioHybridPreparationPlan } from './whole-or-pieces';

const SAMPLE_RATE = 48_000;

/**
 * Notes in a cue that the standard engine plays what a native engine would have been given, for
 * support to read in the show file. The cue's waveform tells it; without one there is no note.
 */
export function notePcmProbe(
  { clock, media, show }: Needs<'clock' | 'media' | 'show'>,
  cue: Cue,
): void {
  const { plannedMode } = getNativeAudioHybridPreparationPlan(cue, SAMPLE_RATE);
  if (plannedMode !== 'full-file' || media.getScan(cue)?.state !== 'ready') return;
  const analysis = media.requestAudioAnalysis(cue);
  if (!analysis || !show.homeOf(cue)) return;
  const { sampleRate, channels, duration } = analysis;
  const frameCount = Math.round(duration * sampleRate);
  const known = cue.nativePcmProbe;
  const isKnown = known?.sampleRate === sampleRate && known.frameCount === frameCount;
  if (frameCount === 0 || isKnown) return;
  const nativePcmProbe = {
    status: 'ready',
    ready: true,
    sampleRate,
    channels,
    channelCount: channels,
    duration,
    frameCount,
    format: '32-bit float PCM',
    sampleFormat: 'float32',
    interleaved: false,
    createdAt: clock.date().getTime(),
    source: 'waveform-analysis-cache',
    decodeSharedWithWaveform: true,
  };
  const fields = { nativePcmProbe, nativePcmReady: true, nativePcmProbeStatus: 'ready' };
  show.edit({ unsaved: false }, (write) =>
    write.cue(cue, { ...fields, nativePcmProbeError: undefined }),
  );
}
