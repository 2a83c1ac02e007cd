import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readLogLine } from './log';

test('a drive that was unplugged is told from a damaged file, in all versions of ffmpeg', () => {
  const cases: [line: string, error: string, isUnreadable: boolean][] = [
    ['[error] /stick/song.wav: Input/output error', 'Input/output error', true],
    [
      '[in#0/flac @ 0x55f2] [error] Error during demuxing: Input/output error',
      'Input/output error',
      true,
    ],
    // Two threads wrote at once.
    [
      '[Parsed_ashowinfo_0 @ 0x7f44] [info] n:117 checksum:D2E6F6CD Error during demuxing: No such device',
      'No such device',
      true,
    ],
    [
      '[in#0/ogg @ 0x557e] [error] Error during demuxing: Invalid data found when processing input',
      'Invalid data found when processing input',
      false,
    ],
    [
      '[error] /stick/song.wav: Not yet implemented in FFmpeg, patches welcome',
      'Not yet implemented in FFmpeg, patches welcome',
      false,
    ],
    ['[flac @ 0x55f2] [error] decode_frame() failed', 'decode_frame() failed', false],
  ];
  for (const [line, error, isUnreadable] of cases) {
    assert.deepEqual(readLogLine(line, '/stick/song.wav'), { error, isUnreadable }, line);
  }
});
