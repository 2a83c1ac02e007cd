import { type ChildProcessByStdio, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { PLAYLISTS, readLogLine } from './log';
import { readWavHeader, type WavFormat } from './wav-header';

export interface DecoderOptions {
  ffmpeg: string;
  /** By its absolute path, which can't be taken for an option or an address. */
  file: string;
  startSeconds?: number;
  samples: '32-bit float' | '16-bit';
  /** Else that of the file. A single channel stays one, or it would lose 3 dB. */
  format?: { sampleRate: number; channels: number };
}

/** A running `ffmpeg` that reads a file's first sound. It rests while nobody reads from it. */
export class Decoder {
  /** The length of the file; 0 until it is known, and when the file doesn't say. */
  seconds = 0;
  readonly #file: string;
  readonly #program: ChildProcessByStdio<null, Readable, Readable>;
  readonly #output: AsyncIterator<Buffer>;
  /** Why the program failed, once it has ended; null when it didn't. */
  readonly #failure: Promise<string | null>;
  #format: WavFormat | null = null;
  #unread: Buffer | null = null;
  #container = '';
  #lastError = '';

  constructor(options: DecoderOptions) {
    const { ffmpeg, file } = options;
    this.#file = file;
    this.#program = spawn(ffmpeg, argumentsFor(options), {
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
    });
    this.#output = this.#program.stdout[Symbol.asyncIterator]();
    this.#failure = new Promise((resolve) => {
      this.#program.once('error', () =>
        resolve(`${ffmpeg} can't be started. Without it no sound can be read.`),
      );
      this.#program.once('close', (code) =>
        resolve(code === 0 ? null : `${file} can't be read: ${this.#lastError || 'unknown error'}`),
      );
    });
    createInterface(this.#program.stderr).on('line', (line) => {
      const told = readLogLine(line, file);
      this.#container = told.container ?? this.#container;
      this.seconds = told.seconds ?? this.seconds;
      this.#lastError = told.error ?? this.#lastError;
    });
  }

  get processId(): number | undefined {
    return this.#program.pid;
  }

  /** Fails when the file holds no sound that can be decoded. */
  async format(): Promise<WavFormat> {
    while (!this.#format) {
      const more = await this.#next();
      if (!more) throw new Error((await this.#failure) ?? 'The decoder was closed.');
      const begin: Buffer = this.#unread ? Buffer.concat([this.#unread, more]) : more;
      const header = readWavHeader(begin);
      this.#format = header;
      this.#unread = header ? begin.subarray(header.length) : begin;
    }
    if (PLAYLISTS.has(this.#container)) {
      throw new Error(`${this.#file} is a playlist, which holds no sound itself.`);
    }
    return this.#format;
  }

  /** The next samples as they lie in memory, at most so many bytes; null at the end. */
  async read(atMost: number): Promise<Buffer | null> {
    await this.format();
    const piece = this.#unread?.length ? this.#unread : await this.#next();
    this.#unread = piece && piece.length > atMost ? piece.subarray(atMost) : null;
    return piece?.subarray(0, atMost) ?? null;
  }

  /** After the last samples: fails unless they were those of the file's end. */
  async endedWell(): Promise<void> {
    const failure = await this.#failure;
    if (failure) throw new Error(failure);
  }

  close(): void {
    this.#program.kill('SIGKILL');
    this.#program.stdout.destroy();
  }

  async #next(): Promise<Buffer | null> {
    try {
      const { done, value } = await this.#output.next();
      return done ? null : value;
    } catch {
      // Closed while it was read from.
      return null;
    }
  }
}

function argumentsFor({ file, startSeconds = 0, samples, format }: DecoderOptions): string[] {
  // Named here, the resampler works behind the cut at the start, not before it.
  const filter = format && [
    `aresample=${format.sampleRate}`,
    `aformat=channel_layouts=${format.channels === 1 ? 'mono' : 'stereo|mono'}`,
  ];
  return [
    ...['-nostdin', '-hide_banner', '-nostats', '-v', 'level+info'],
    ...['-protocol_whitelist', 'file'],
    // What is about to be heard is short: starting threads takes longer than decoding it.
    ...(format ? ['-threads', '1', '-filter_threads', '1'] : []),
    ...(startSeconds > 0 ? ['-ss', String(startSeconds)] : []),
    ...['-i', file, '-map', '0:a:0', '-map_metadata', '-1', '-bitexact'],
    ...(filter ? ['-af', filter.join()] : []),
    ...[
      '-c:a',
      samples === '16-bit' ? 'pcm_s16le' : 'pcm_f32le',
      '-flush_packets',
      '0',
      '-f',
      'wav',
      'pipe:1',
    ],
  ];
}
