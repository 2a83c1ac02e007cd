import { PASS_RATE } from '../../../../morvane-core/sound/passes';

/** The rate of everything inside the mixer, in frames a second. Sinks convert where they must. */
export const SAMPLE_RATE = PASS_RATE;

/** The mixer fills so many outputs of a device at most. */
export const MOST_OUTPUTS = 64;

export const framesOf = (ms: number) => Math.round((ms * SAMPLE_RATE) / 1000);

/** The mixer computes so many frames at once at most. */
export const LARGEST_BLOCK = 1024;
