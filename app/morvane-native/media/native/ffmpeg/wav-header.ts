export interface WavFormat {
  channels: number;
  sampleRate: number;
  /** The bytes of one sample of all channels. */
  frameBytes: number;
}

/** Reads what stands before the samples; null as long as that isn't all there. */
export function readWavHeader(bytes: Buffer): (WavFormat & { length: number }) | null {
  let format: WavFormat | null = null;
  // Behind "RIFF", the length and "WAVE" follow chunks, each with a name and a length.
  for (let at = 12; at + 8 <= bytes.length; at += 8 + bytes.readUInt32LE(at + 4)) {
    const name = bytes.toString('latin1', at, at + 4);
    if (name === 'data') return format && { ...format, length: at + 8 };
    if (name === 'fmt ' && at + 22 <= bytes.length) {
      format = {
        channels: bytes.readUInt16LE(at + 10),
        sampleRate: bytes.readUInt32LE(at + 12),
        frameBytes: bytes.readUInt16LE(at + 20),
      };
    }
  }
  return null;
}
