/** Containers that only name other files. */
export const PLAYLISTS = new Set(['concat', 'hls', 'dash', 'imf']);

/** So ffmpeg tells of what stands in the file. All else is what the system says of the drive. */
const OF_CONTENT = /^(Invalid data found|Not yet implemented)/;

interface LogLine {
  container?: string;
  seconds?: number;
  error?: string;
  /** The drive doesn't give the file, or the rest of it. ffmpeg then ends as at the end of the file. */
  isUnreadable?: boolean;
  hasLayout?: boolean;
}

/** What a line of `ffmpeg -v level+info` tells about the file that it reads. */
export function readLogLine(line: string, file: string): LogLine {
  const container = /^\[info\] Input #0, ([^,]+)/.exec(line)?.[1];
  if (container !== undefined) return { container };

  // A tag of the file may read the same, but stands further to the right.
  const length = /^\[info\] {3}Duration: (\d+):(\d+):([\d.]+)/.exec(line);
  if (length)
    return { seconds: Number(length[1]) * 3600 + Number(length[2]) * 60 + Number(length[3]) };

  // Versions before 4.4 write it further to the right.
  if (/^\[info\] {3}(?: {2})?Stream #0:.* Audio: .* \d+ channels\b/.test(line))
    return { hasLayout: false };

  // May stand in the middle of a line that another thread of ffmpeg writes.
  const reading = /Error during demuxing: (.*)/.exec(line)?.[1];
  if (reading !== undefined) return { error: reading, isUnreadable: !OF_CONTENT.test(reading) };

  const error = /\[(?:error|fatal)\] (.*)/.exec(line)?.[1];
  if (error === undefined) return {};
  if (error.includes('matches no streams')) return { error: 'it holds no sound' };
  // Versions before 6.1 name the file instead.
  const ofFile = error.replace(`${file}: `, '');
  return { error: ofFile, isUnreadable: ofFile !== error && !OF_CONTENT.test(ofFile) };
}

/** A piece of sound as the codec holds it. */
export interface Frame {
  /** When it is heard, in samples; not a number where the file doesn't say. */
  time: number;
  samples: number;
  rate: number;
}

/** What the filter `ashowinfo` tells in a line, if the line is its own. */
export function readFrame(line: string): Frame | undefined {
  const told = /^\[Parsed_ashowinfo.* pts: *(\S+) .* rate:(\d+) nb_samples:(\d+) /.exec(line);
  return told
    ? { time: Number(told[1]), rate: Number(told[2]), samples: Number(told[3]) }
    : undefined;
}
