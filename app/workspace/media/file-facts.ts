import type { PageBridge } from '../../bridge/page-bridge';
import { type Cue, type CueFields, getExactMediaSeconds, loopsToEnd } from '../show-model';
import type { Identity } from '.';

/** What a cue stores of its file, and what that still says when another one lies there. */

export type Inspection = Awaited<ReturnType<PageBridge['inspectMedia']>>;

/**
 * How long the cue's media was so far, when this is the same file: copied to another machine, it has
 * another date, but as many bytes. What the file says of itself may be less exact, and would move the
 * cue's points.
 */
export function getSecondsOfSame(cue: Cue, identity: Identity) {
  return identity !== null && isSameSize(cue, identity) && getExactMediaSeconds(cue);
}

export function isSameSize({ mvmedia }: Cue, { sizeBytes }: NonNullable<Identity>): boolean {
  return mvmedia?.sourceIdentity?.sizeBytes === sizeBytes;
}

/**
 * The fields that were about the cue's last file and are wrong for another one: its length, and a
 * loop that went to its end.
 */
export function forgetLength(cue: Cue): CueFields {
  return {
    durationSeconds: undefined,
    duration: '00:00',
    mvmedia: undefined,
    ...(loopsToEnd(cue) && { loopOut: '' }),
  };
}

/** What a cue stores of an inspection. Facts that it couldn't tell stay as they were. */
export function factsOf(inspection: Inspection | null) {
  const provider = 'ffprobe';
  if (inspection?.ok) {
    const { container, video, audio, sourceIdentity } = inspection;
    const hasAudio = audio.present;
    const complete = { status: 'complete', provider } as const;
    return { container, video, audio, hasAudio, sourceIdentity, inspection: complete };
  }
  const status = inspection ? 'failed' : 'unavailable';
  const error = inspection?.error || 'FFprobe inspection unavailable';
  const code = inspection?.code ?? '';
  return { inspection: { status, provider, error, code } as const };
}
