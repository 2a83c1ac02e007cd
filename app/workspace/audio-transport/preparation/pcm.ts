/** Sound that the page itself has decoded, as the native engines take it: two channels, interleaved. */

export interface DecodedPcm {
  buffer: Float32Array;
  sampleRate: number;
  channels: number;
  frameCount: number;
  /** Seconds. */
  duration: number;
}

/** What the converter reads of the page's `AudioBuffer`. */
type DecodedSound = Pick<
  AudioBuffer,
  'sampleRate' | 'numberOfChannels' | 'length' | 'getChannelData'
>;

/** A whole rate that devices can have: the value, else the fallback, else 48000. */
function sanitizeNativeTargetSampleRate(value: unknown, fallback: unknown): number {
  const rates = [value, fallback].map((rate) => Math.round(Number(rate) || 0));
  return rates.find((rate) => rate >= 8000 && rate <= 384_000) ?? 48_000;
}

/** Converts by linear interpolation. A mono sound plays on both sides; further channels are left out. */
export function resampleAudioBufferToInterleavedStereo(
  sound: DecodedSound,
  targetSampleRate: unknown,
  maxSeconds: number,
): DecodedPcm {
  const sourceRate = sanitizeNativeTargetSampleRate(sound.sampleRate, 44_100);
  const sampleRate = sanitizeNativeTargetSampleRate(targetSampleRate, sourceRate);
  const frames = Math.min(sound.length, Math.floor(sourceRate * Math.max(1, maxSeconds)));
  const left = sound.getChannelData(0);
  const right = sound.numberOfChannels > 1 ? sound.getChannelData(1) : left;
  const frameCount = Math.round((frames / sourceRate) * sampleRate);
  const buffer = new Float32Array(2 * frameCount);
  const last = frames - 1;
  for (const [side, samples] of [left, right].entries()) {
    for (let frame = 0; frame < frameCount; frame += 1) {
      const position = (frame * sourceRate) / sampleRate;
      const at = Math.min(last, Math.floor(position));
      const now = samples[at] || 0;
      const next = samples[Math.min(last, at + 1)] || 0;
      buffer[2 * frame + side] = clampNativePcmSample(now + (next - now) * (position - at));
    }
  }
  return { buffer, sampleRate, channels: 2, frameCount, duration: frameCount / sampleRate };
}

function clampNativePcmSample(sample: number): number {
  return Number.isFinite(sample) ? Math.max(-1, Math.min(1, sample)) : 0;
}
