import { execFile, execFileSync } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, rename } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';

export interface Media {
  /** The ending of the file, such as `wav` or `mp4`. `ffmpeg` chooses codecs that are usual for it. */
  type: string;
  seconds: number;
  /**
   * What each channel holds: a tone of so many Hz, noise, silence, or 0.5 throughout, by which
   * every change of a level can be seen.
   */
  sound?: readonly (number | 'noise' | 'silence' | 'steady')[];
  /** 48000 when missing. */
  sampleRate?: number;
  /** One colour, such as `#ff0000`, or the picture `test`, which moves and shows the time. */
  picture?: string;
  /** 640×360 when missing. */
  size?: { width: number; height: number };
  /** 25 when missing. */
  framesPerSecond?: number;
  /** Further options of `ffmpeg` for the file, such as `['-c:a', 'pcm_f32le']`. */
  encoding?: readonly string[];
}

/** Makes a sound or video file and answers its path. What was made before is used again. */
export async function makeMedia(media: Media): Promise<string> {
  const args = [...soundInput(media), ...pictureInput(media), ...(media.encoding ?? [])];
  const name = createHash('sha256').update(JSON.stringify(args)).digest('hex').slice(0, 16);
  const folder = path.join(tmpdir(), 'tavolen-media');
  const file = path.join(folder, `${name}.${media.type}`);
  if (existsSync(file)) return file;

  await mkdir(folder, { recursive: true });
  // Tests run side by side: none may find a file that another is still writing.
  const unfinished = path.join(folder, `${randomUUID()}.${media.type}`);
  await promisify(execFile)('ffmpeg', ['-v', 'error', ...args, unfinished]);
  await rename(unfinished, file);
  return file;
}

/** Stereo noise, which shows every gap, repeat and shift. */
export function makeNoise(type: string, seconds: number, encoding?: string[]): Promise<string> {
  return makeMedia({ type, seconds, sound: ['noise', 'noise'], encoding });
}

const SONGS: readonly Encoding[] = [['mp3'], ['wav'], ['m4a'], ['aac'], ['ogg'], ['flac']];
const FILMS: readonly Encoding[] = [
  ['mp4'],
  ['mov'],
  ['mkv'],
  ['mkv', '-c:a', 'aac'],
  ['avi'],
  ['webm', '-c:v', 'libvpx', '-c:a', 'libopus'],
  ['mpg'],
];
type Encoding = [type: string, ...options: string[]];

/** Noise in every container that can be imported, so long that it is fetched bit by bit. */
export async function makeLongMedia(): Promise<{ name: string; file: string }[]> {
  const made: { name: string; file: string }[] = [];
  for (const [type, ...encoding] of [...SONGS, ...FILMS]) {
    const isFilm = FILMS.some(([film]) => film === type);
    const file = await makeMedia({
      type,
      seconds: 125,
      sound: ['noise', 'noise'],
      // It has to be converted, which begins in step at whole seconds alone.
      sampleRate: 44_100,
      ...(isFilm && { picture: '#ff0000', size: { width: 64, height: 64 } }),
      encoding,
    });
    made.push({ name: [type, ...encoding].join(' '), file });
  }
  return made;
}

/** The whole file, decoded in one go: stereo at 48000 Hz. */
export function soundOf(file: string): Float32Array {
  const args = ['-v', 'error', '-i', file, '-f', 'f32le', '-ar', '48000', '-ac', '2', '-'];
  const bytes = execFileSync('ffmpeg', args, { maxBuffer: 2 ** 28 });
  return new Float32Array(new Uint8Array(bytes).buffer);
}

/** As the file says; an MP3 says a little more than it holds. */
export function secondsOf(file: string): number {
  const args = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', file];
  return Number(execFileSync('ffprobe', args));
}

function soundInput({ sound, sampleRate = 48_000, seconds }: Media): string[] {
  if (!sound) return [];
  const channels = sound.map((signal, i) => {
    if (signal === 'silence') return '0';
    if (signal === 'steady') return '0.5';
    // Each channel starts its noise from another seed, and always from the same.
    if (signal === 'noise') return `if(eq(n,0),st(0,${i + 1}))*0+random(0)-0.5`;
    return `0.5*sin(2*PI*${signal}*t)`;
  });
  const source = `aevalsrc='${channels.join('|')}':s=${sampleRate}:d=${seconds}`;
  return ['-f', 'lavfi', '-i', source];
}

function pictureInput({ picture, size, framesPerSecond = 25, seconds }: Media): string[] {
  if (!picture) return [];
  const { width, height } = size ?? { width: 640, height: 360 };
  const source = picture === 'test' ? 'testsrc2=' : `color=c=${picture}:`;
  const input = `${source}s=${width}x${height}:r=${framesPerSecond}:d=${seconds}`;
  return ['-f', 'lavfi', '-i', input, '-pix_fmt', 'yuv420p'];
}
