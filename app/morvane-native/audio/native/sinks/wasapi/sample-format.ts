import { SAMPLE_RATE } from '../../mixer/rate';

/** How a device takes its channels. */
export interface Layout {
  channels: number;
  /** Which loudspeakers they are, a bit for each; 0 when the channels are just counted. */
  speakers: number;
}

const EXTENSIBLE = 0xfffe;
const BYTES = 4;
/** The id of floating-point samples, behind its first two bytes. */
const FLOAT = [3, 0, 0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xaa, 0, 0x38, 0x9b, 0x71];

/** Of what Windows says of a device's format (`WAVEFORMATEX`). */
export function readLayout(format: Uint8Array): Layout {
  const fields = new DataView(format.buffer, format.byteOffset, format.byteLength);
  const isExtensible = fields.getUint16(0, true) === EXTENSIBLE;
  return {
    channels: fields.getUint16(2, true),
    speakers: isExtensible ? fields.getUint32(20, true) : 0,
  };
}

/** The mixer's samples on these channels (`WAVEFORMATEXTENSIBLE`). */
export function mixerFormat({ channels, speakers }: Layout): Uint8Array {
  const format = new Uint8Array(40);
  const fields = new DataView(format.buffer);
  const frame = BYTES * channels;
  fields.setUint16(0, EXTENSIBLE, true);
  fields.setUint16(2, channels, true);
  fields.setUint32(4, SAMPLE_RATE, true);
  fields.setUint32(8, SAMPLE_RATE * frame, true);
  fields.setUint16(12, frame, true);
  fields.setUint16(14, 8 * BYTES, true);
  fields.setUint16(16, 22, true);
  fields.setUint16(18, 8 * BYTES, true);
  fields.setUint32(20, speakers, true);
  format.set(FLOAT, 24);
  return format;
}
