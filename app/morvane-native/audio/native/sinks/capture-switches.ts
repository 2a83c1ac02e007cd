import path from 'node:path';
import { MOST_OUTPUTS } from '../mixer/rate';

export interface Capture {
  /** Where the sound is written; else nobody hears it. */
  file?: string;
  outputs: number;
}

const SWITCH = /^--audio-capture(?:=(.+))?$/;
const OUTPUTS = /^--audio-capture-outputs=(\d+)$/;

/** Null when the machine's own devices play. */
export function readCapture(args: readonly string[], folder: string): Capture | null {
  const capture = args.map((arg) => arg.match(SWITCH)).find((match) => match);
  if (!capture) return null;
  const [, file] = capture;
  const outputs = args.map((arg) => arg.match(OUTPUTS)?.[1]).find((count) => count);
  return {
    file: file && path.resolve(folder, file),
    outputs: Math.min(MOST_OUTPUTS, Math.max(1, Number(outputs ?? 2))),
  };
}
