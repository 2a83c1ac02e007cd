import type { MediaFailure, MediaInspection } from '../../bridge/requests/media';

/** As what ffprobe takes texts, such as passwords.txt: it would draw their letters. */
const LETTERS = ['tty', 'bin', 'xbin', 'adf', 'idf'];

/** Whether a file that was inspected can be sound or a picture. Where nobody could tell, it can. */
export function mayBeMedia(inspected: ({ ok: true } & MediaInspection) | MediaFailure): boolean {
  if (!inspected.ok) return inspected.code !== 'FFPROBE_FAILED';
  const { container, audio, video } = inspected;
  return (audio.present || video.present) && !LETTERS.includes(container.formatName);
}
