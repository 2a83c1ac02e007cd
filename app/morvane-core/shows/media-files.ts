/** What cues can do with files, by the endings of their names. */
const IMPORTED = {
  Audio: ['mp3', 'wav', 'm4a', 'aac', 'ogg', 'flac'],
  Video: ['mp4', 'mov', 'mkv', 'avi', 'webm', 'mpeg', 'mpg'],
} as const;
/** Files with these endings make no cue by themselves, but a cue can play them. */
const ALSO_PLAYED = [
  ...['ac3', 'aif', 'aifc', 'aiff', 'ape', 'au', 'bwf', 'caf', 'm4b', 'm4v', 'mka', 'mp2', 'oga'],
  ...['ogv', 'opus', 'rf64', 'w64', 'wave', 'wma', 'wv'],
];
const STILL_PICTURES =
  'avif bmp gif heic heif ico jfif jpeg jpg png psd svg tga tif tiff webp'.split(' ');

export const IMPORTED_FILES: readonly string[] = [...IMPORTED.Audio, ...IMPORTED.Video];
export const PLAYED_FILES: readonly string[] = [...IMPORTED_FILES, ...ALSO_PLAYED];
export const NO_STILL_PICTURES = 'Still pictures can’t be shown';

/** What kind of cue a file of this name becomes; null when it becomes none. */
export function getMediaCueType(name: string): 'Audio' | 'Video' | null {
  const isOf = (type: keyof typeof IMPORTED) =>
    IMPORTED[type].some((one) => one === endingOf(name));
  if (isOf('Audio')) return 'Audio';
  return isOf('Video') ? 'Video' : null;
}

/** Whether a cue can play the file; not every one becomes a cue by itself. */
export function isPlayedFile(name: string): boolean {
  return PLAYED_FILES.includes(endingOf(name));
}

export function isStillPicture(name: string): boolean {
  return STILL_PICTURES.includes(endingOf(name));
}

function endingOf(name: string): string {
  return (
    name
      .match(/\.([^.]*)$/)?.[1]
      ?.trim()
      .toLowerCase() ?? ''
  );
}
