import { refused } from '../../../../bridge/requests/sound-stream';
import type { VoiceTelemetry } from '../../../../bridge/requests/voices';
import type { VoiceId } from '../mixer/mixer';
import { MONITOR_LENGTH } from '../mixer/monitor';
import { bandFrequencies, spectrumOf } from './frequency-bands';
import type { Voices } from './held-voices';

/** The spectrum and the levels of a voice. It is watched from the first request on. */
export function voiceTelemetry(voices: Voices, id: VoiceId): VoiceTelemetry {
  const monitor = voices.watch(id);
  if (!monitor) return { ...refused('This voice is not loaded.'), bins: [] };
  const [sampleCount = 0, inputPeak = 0, outputPeak = 0] = monitor.numbers;
  const bins = spectrumOf(inOrder(monitor.left, sampleCount), inOrder(monitor.right, sampleCount));
  return {
    ok: true,
    status: 'ok',
    fftReady: sampleCount >= MONITOR_LENGTH,
    sampleCount,
    fftSize: MONITOR_LENGTH,
    bins,
    binFrequencies: bandFrequencies,
    rtaFormat: 'dbfs-48-native-fft-r2-stereo-power',
    inputPeak: Math.min(1, inputPeak),
    outputPeak: Math.min(1, outputPeak),
    peakBandDbfs: Math.max(...bins),
  };
}

/** The oldest sample first. */
function inOrder(ring: Float32Array, written: number): Float32Array {
  const oldest = written % MONITOR_LENGTH;
  const samples = new Float32Array(MONITOR_LENGTH);
  samples.set(ring.subarray(oldest));
  samples.set(ring.subarray(0, oldest), MONITOR_LENGTH - oldest);
  return samples;
}
