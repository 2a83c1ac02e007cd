/*
 * Turns the sound of a running cue into bands, a backend name and a hint for display behind its
 * EQ. A cue with a native voice is measured by polling the engine; otherwise the page's analyser
 * is read directly. Each call answers at once, so for a native voice it shows the last telemetry
 * that arrived while a newer request may still be under way. The poll state is held for one voice
 * at a time, so one reader should follow one cue.
 */
import type { VoiceTelemetry } from '../../../bridge/requests/voices';
import type { Voice } from '../../audio-transport';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { PlayerGraphs } from '../outputs/player-graphs';
import {
  type Bands,
  bandsOfAnalyser,
  bandsOfTelemetry,
  RTA_FLOOR_DBFS,
  SILENT_BANDS,
} from './spectrum';

/** What is known of a running cue's sound behind its EQ. */
export interface HeardSpectrum {
  bands: Bands;
  /** What plays the cue, in capital letters. */
  backend: string;
  isActive: boolean;
  hint: string;
}

/** A native voice is asked no more often than this. */
const TELEMETRY_MS = 90;
const FFT_LENGTH = 4096;
/**
 * Stands until a voice's first reply: not ok and without samples, so it yields silent bands and no
 * activity.
 */
const NOTHING: VoiceTelemetry = { ok: false, status: '', bins: [] };

export function createVoiceSpectrum(
  { bridge, clock, transport }: Needs<'bridge' | 'clock' | 'transport'>,
  graphs: Pick<PlayerGraphs, 'getSpectrum'>,
): (active: ActiveCue | undefined) => HeardSpectrum {
  // The voice asked last and when, counted from the request and not from its reply.
  let asked: { voice: Voice; at: number } | null = null;
  let telemetry = NOTHING;

  async function poll(voice: Voice): Promise<void> {
    const isNew = asked?.voice !== voice;
    // Without this a new voice would show the spectrum of the one before it until its own reply
    // came.
    if (isNew) telemetry = NOTHING;
    if (!isNew && asked && clock.now() - asked.at < TELEMETRY_MS) return;
    // Set before the await, so that calls made while the reply is pending are held back too.
    asked = { voice, at: clock.now() };
    const reply = await bridge.nativePlaybackGetVoiceProcessorTelemetry(voice.id);
    // Another voice may be shown by now.
    if (asked.voice === voice) telemetry = reply;
  }

  function ofVoice(voice: Voice): HeardSpectrum {
    // Not awaited: what follows reads the telemetry as it is now, already reset if the voice is
    // new.
    poll(voice);
    const { ok, sampleCount = 0, fftSize = FFT_LENGTH, inputPeak, outputPeak } = telemetry;
    const isReady = telemetry.fftReady || sampleCount >= fftSize;
    const bands = isReady ? bandsOfTelemetry(telemetry) : SILENT_BANDS;
    // 0.005 of the 90 dB range is 0.45 dB, so a band must rise above -89.55 dBFS, unless a peak
    // shows that there is sound.
    const isHeard = levelOf(bands) > 0.005 || Math.max(inputPeak ?? 0, outputPeak ?? 0) > 0.0005;
    const isActive = ok && isReady && isHeard;
    return {
      bands,
      backend: voice.engine === 'asio' ? 'ASIO' : 'WASAPI-SHARED',
      isActive,
      hint:
        ok && !telemetry.fftReady
          ? `NO FFT SAMPLES · ${sampleCount}/${FFT_LENGTH}`
          : telemetry.fftReady && !isActive
            ? `FFT READY · PEAK ${(telemetry.peakBandDbfs ?? -120).toFixed(1)} dBFS`
            : hintOf(isActive),
    };
  }

  return (active) => {
    // A native voice takes precedence; the analyser is asked only when the transport has none for
    // the cue.
    const voice = active && transport.getVoice(active);
    if (voice) return ofVoice(voice);
    const analyser = active && graphs.getSpectrum(active);
    if (!analyser) {
      const hint = active ? hintOf(false) : 'NO RUNNING CUE';
      return { bands: SILENT_BANDS, backend: active ? 'STANDARD' : '—', isActive: false, hint };
    }
    const levels = new Float32Array(analyser.frequencyBinCount);
    analyser.getFloatFrequencyData(levels);
    const bands = bandsOfAnalyser(levels, analyser.context.sampleRate);
    const isActive = levelOf(bands) > 0.01;
    return { bands, backend: 'STANDARD', isActive, hint: hintOf(isActive) };
  };
}

const hintOf = (isActive: boolean) => (isActive ? 'LIVE' : 'NO PROCESSOR SIGNAL');

/** From 0 for silence to 1. */
function levelOf(bands: Bands): number {
  // The loudest band counts: -90 dBFS gives 0, -45 gives 0.5 and 0 gives 1.
  return 1 - Math.max(...bands) / RTA_FLOOR_DBFS;
}
