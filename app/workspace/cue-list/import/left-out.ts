import {
  getMediaCueType,
  isPlayedFile,
  isStillPicture,
  NO_STILL_PICTURES,
} from '../../../morvane-core/shows/media-files';

/** Why files became no cues, each reason once: "No sound or film: plan.pdf (and 2 more)". */
export function whyLeftOut(names: readonly string[]): string[] {
  const leftOut = names.filter((name) => !getMediaCueType(name));
  return [...new Set(leftOut.map(reasonOf))].map((reason) => {
    const [first, ...others] = leftOut.filter((name) => reasonOf(name) === reason);
    const more = others.length > 0 ? ` (and ${others.length} more)` : '';
    return `${reason}: ${first}${more}`;
  });
}

function reasonOf(name: string): string {
  if (isStillPicture(name)) return NO_STILL_PICTURES;
  return isPlayedFile(name) ? 'Add a cue, then choose its file' : 'No sound or film';
}
