import { openSync, writeSync } from 'node:fs';

const HEADER = 58;
const LARGEST = 0xffff_ffff;

/**
 * Begins a WAV file of 32-bit float samples, and returns what adds more to it. The file is complete
 * after each of them, and stays open until the thread ends.
 */
export function createWavFile(
  file: string,
  channels: number,
  sampleRate: number,
): (samples: Float32Array) => void {
  const descriptor = openSync(file, 'w');
  let bytes = 0;
  const writeHeader = () => {
    writeSync(descriptor, wavHeader(bytes, channels, sampleRate), 0, HEADER, 0);
  };
  writeHeader();
  return (samples) => {
    const data = new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength);
    writeSync(descriptor, data, 0, data.length, HEADER + bytes);
    bytes += data.length;
    writeHeader();
  };
}

function wavHeader(bytes: number, channels: number, sampleRate: number): Buffer {
  const header = Buffer.alloc(HEADER);
  const frame = 4 * channels;
  header.write('RIFF', 0);
  header.writeUInt32LE(Math.min(LARGEST, bytes + HEADER - 8), 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(18, 16);
  header.writeUInt16LE(3, 20);
  header.writeUInt16LE(channels, 22);
  header.writeUInt32LE(sampleRate, 24);
  header.writeUInt32LE(sampleRate * frame, 28);
  header.writeUInt16LE(frame, 32);
  header.writeUInt16LE(32, 34);
  header.write('fact', 38);
  header.writeUInt32LE(4, 42);
  header.writeUInt32LE(Math.min(LARGEST, bytes / frame), 46);
  header.write('data', 50);
  header.writeUInt32LE(Math.min(LARGEST, bytes), 54);
  return header;
}
