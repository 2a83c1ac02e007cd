import { toFileAddress } from '../../morvane-core/file-address';
import type { Cue } from '../show-model';

/** Where the page finds what a cue plays. */

const ADDRESS = /^(https?|blob|file):/i;

export function getCueAudioSrc(cue: Cue): string | null {
  return cue.fileObjectUrl || (cue.file ? addressOf(cue.file) : null);
}

/**
 * The address at which a video output can play the cue's file. Outputs are pages of their own,
 * which can't reach a file that only this page holds.
 */
export function getCueVideoOutputSrc(cue: Cue): string | null {
  return cue.file && !/^blob:/i.test(cue.file) ? addressOf(cue.file) : null;
}

function addressOf(source: string): string {
  return ADDRESS.test(source) ? source : toFileAddress(source);
}
