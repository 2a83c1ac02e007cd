import path from 'node:path';
import type { MediaFailure, MediaInspection } from '../../bridge/requests/media';

/** As what ffprobe takes texts, such as passwords.txt: it would draw their letters. */
const LETTERS = ['tty', 'bin', 'xbin', 'adf', 'idf'];

/** So sure is ffprobe when it guesses, as with the databases in which browsers keep their cookies. */
const A_GUESS = 25;

/** Whether a file that was inspected can be sound or a picture. Where nobody could tell, it can. */
export function mayBeMedia(inspected: ({ ok: true } & MediaInspection) | MediaFailure): boolean {
  if (!inspected.ok) return inspected.code !== 'FFPROBE_FAILED';
  const { container, audio, video, certainty, sourcePath } = inspected;
  // Of a beep in an MP3 it is no surer, but there the file's name says the same.
  const isNamedSo = container.formatName === path.extname(sourcePath).slice(1).toLowerCase();
  return (
    (audio.present || video.present) &&
    (certainty > A_GUESS || isNamedSo) &&
    !LETTERS.includes(container.formatName)
  );
}
