import type { SeenFile } from '../../bridge/requests/media';
import { errorText } from '../../morvane-core/error-text';
import { fileNameOf } from '../../morvane-core/file-address';
import { createQueue } from '../../morvane-core/queue';
import { formatDuration } from '../../morvane-core/time-text';
import { within } from '../../morvane-core/within';
import type { Needs } from '../services';
import {
  type Cue,
  getCueFilePath,
  getExactMediaSeconds,
  hasCuePoints,
  isMediaCue,
  mediaLengthFields,
} from '../show-model';
import type { Analyses, CueFiles } from '.';
import { loadMediaDuration } from './element-duration';
import { factsOf, forgetLength, getSecondsOfSame, type Inspection, isSameSize } from './file-facts';
import { createFileLines } from './file-lines';
import { getCueAudioSrc } from './sources';
import { isSameFile } from './waveforms/analysis';
import { lengthByCount } from './waveforms/counted-length';

/** Copies of a whole show have new dates, and nobody waits for most of them. */
const ANEW_AT_ONCE = 4;
/** The main process takes no more at a time. What waits here is dropped when its show is left. */
const AT_ONCE = 8;
/** A file whose drive is silent holds up the others no longer than this. */
const LONGEST_HOLD_MS = 3000;
/** In these files the page's player would look for a length in vain. */
const HOPELESS = ['FFPROBE_FAILED', 'FILE_NOT_FOUND'];

export function createCueFiles(
  services: Needs<'bridge' | 'clock' | 'show' | 'playback' | 'cueList' | 'log'>,
  analyses: Pick<Analyses, 'requestAudioAnalysis' | 'getCountedSeconds'>,
): CueFiles {
  const { bridge, clock } = services;
  /** The sources in which no media was found when they were last looked at. */
  const unreadable = new Set<string>();
  /** Of each cue the file as it was when it was read last, also one that nobody can measure. */
  const read = new WeakMap<Cue, string>();
  const underWay = new Map<Cue, Promise<void>>();
  const readsAnew = createQueue(ANEW_AT_ONCE);
  const inTurn = createQueue(AT_ONCE);
  const unmeasured = createFileLines(services, 'Unable to extract duration');
  const uninspected = createFileLines(services, 'Media Inspector');

  /**
   * Finds out about the cue's file. The answers count only if the cue still has that file by then.
   * `before` is the cue as it was with the file for which its points were set. What GO waits for
   * doesn't stand behind the files of an import.
   */
  function analyzeCue(cue: Cue, before: Cue = cue, isForGo = false): Promise<void> {
    const done = analyze(cue, before, isForGo).finally(() => {
      if (underWay.get(cue) === done) underWay.delete(cue);
      if (underWay.size > 0) return;
      unmeasured.write();
      uninspected.write();
    });
    underWay.set(cue, done);
    return done;
  }

  async function analyze(cue: Cue, before: Cue, isForGo: boolean): Promise<void> {
    const source = getCueAudioSrc(cue);
    if (!isMediaCue(cue) || source === null) return;
    const isPast = () => getCueAudioSrc(cue) !== source || !services.show.homeOf(cue);
    let inspection: Inspection | null = null;
    try {
      inspection = isForGo ? await inspect(cue, isForGo) : await inspectInTurn(cue, isPast);
      if (isPast()) return;
      const failure = failureOf(inspection);
      const isBroken = HOPELESS.includes(failure?.code ?? '');
      const identity = (inspection?.ok && inspection.sourceIdentity) || null;
      const isAtSamePlace = before === cue;
      const counted = analyses.getCountedSeconds(cue, identity);
      const said =
        ((hasCuePoints(cue) || isAtSamePlace) && getSecondsOfSame(before, identity)) ||
        (inspection?.ok && inspection.durationSeconds) ||
        (isBroken || counted !== null
          ? 0
          : await loadMediaDuration(clock, source, cue.type === 'Video' ? 'video' : 'audio'));
      const seconds = counted === null ? said : lengthByCount(cue, said, counted);
      if (isPast()) return;
      const fields = mediaLengthFields(cue, seconds);
      if (!fields?.mvmedia) throw new Error('No duration found');
      const mvmedia = {
        ...fields.mvmedia,
        sourcePath: cue.file ?? '',
        analyzedAt: clock.date().toISOString(),
        ...factsOf(inspection),
      };
      const isOther = isAtSamePlace && identity && !isSameSize(cue, identity);
      if (isOther) tellOtherFile(services, cue, seconds);
      // What a file tells of itself is no change of the operator's.
      services.show.edit({ unsaved: false }, (write) => write.cue(cue, { ...fields, mvmedia }));
      if (failure) uninspected.add(cue.file || source, failure.error);
      if (unreadable.delete(source)) services.cueList.checkAgain();
      analyses.requestAudioAnalysis(cue);
    } catch (error) {
      if (isPast() || unreadable.has(source)) return;
      const failure = failureOf(inspection);
      unmeasured.add(cue.file || source, failure?.error ?? errorText(error));
      // A missing file may be whole.
      if (failure?.code === 'FILE_NOT_FOUND') return;
      unreadable.add(source);
      services.cueList.checkAgain();
    }
  }

  /**
   * What the main process finds in the cue's file; null for a file that doesn't lie on this
   * machine.
   */
  async function inspect(cue: Cue, isForGo = false): Promise<Inspection | null> {
    const path = getCueFilePath(cue);
    return path ? bridge.inspectMedia(path, isForGo) : null;
  }

  async function inspectInTurn(cue: Cue, isPast: () => boolean): Promise<Inspection | null> {
    const { inspecting } = await inTurn(async () => {
      const inspecting = isPast() ? Promise.resolve(null) : inspect(cue);
      await within(clock, LONGEST_HOLD_MS, inspecting);
      return { inspecting };
    });
    return inspecting;
  }

  async function lookAt(cue: Cue): Promise<SeenFile> {
    const look = await bridge.lookAtFiles([getCueFilePath(cue)]);
    return (look.ok && look.seen[0]) || 'unknown';
  }

  /** Reads the file that was seen, unless that was done. */
  async function readAnew(cue: Cue, seen: SeenFile): Promise<void> {
    const file = JSON.stringify([cue.file, seen]);
    if (underWay.has(cue)) return underWay.get(cue);
    if (read.get(cue) === file) return;
    read.set(cue, file);
    await analyzeCue(cue);
  }

  /**
   * What plays goes by the length that its file had at GO, whatever lies there by now: with a
   * shorter one, it would fade out at once. Its file is read when somebody looks at it again later.
   */
  function keepsLength(cue: Cue): boolean {
    const phase = services.playback.getActiveCue(cue)?.phase;
    return (phase === 'playing' || phase === 'stopping') && getExactMediaSeconds(cue) !== undefined;
  }

  function isUnreadable(cue: Cue): boolean {
    return unreadable.has(getCueAudioSrc(cue) ?? '');
  }

  return {
    isUnreadable,

    async setCueSourceAndAnalyze(cue, source) {
      const isFile = typeof source !== 'string';
      const path = isFile ? bridge.getDroppedFilePath(source) : source;
      const held = isFile && !path ? source : undefined;
      const file = held?.name ?? path;
      const before = { ...cue };
      // The address of the last file stays good as long as the page: undo brings it back.
      services.show.edit({ undo: 'Action' }, (write) => {
        write.cue(cue, {
          file,
          fileBlob: held,
          fileObjectUrl: held && URL.createObjectURL(held),
          ...(file !== '' && forgetLength(cue)),
        });
      });
      await analyzeCue(cue, before);
    },

    async updateCueDurationFromSource(cues, isForGo) {
      const read = (cue: Cue) => {
        // Whoever looks for files without a length asks again while they are still being read.
        const reading = isForGo ? undefined : underWay.get(cue);
        return keepsLength(cue) || reading || analyzeCue(cue, cue, isForGo);
      };
      await Promise.all(cues.map(read));
    },

    async updateWhenWrittenOver(cue, seen) {
      if (keepsLength(cue)) return;
      const found = seen ?? (await lookAt(cue));
      if (typeof found !== 'object' || isSameFile(found, cue.mvmedia?.sourceIdentity)) return;
      if (seen) await readsAnew(() => readAnew(cue, seen));
      else await readAnew(cue, found);
    },
  };
}

const failureOf = (inspection: Inspection | null) => (inspection?.ok === false ? inspection : null);

/**
 * Each dancer may bring a stick with "music.mp3", and all sticks get the same letter: a cue plays
 * what lies at its place.
 */
function tellOtherFile({ log }: Needs<'log'>, cue: Cue, seconds: number): void {
  if (!cue.mvmedia?.sourceIdentity) return;
  const name = fileNameOf(getCueFilePath(cue));
  const before = getExactMediaSeconds(cue);
  const [was, is] = [formatDuration(before ?? 0), formatDuration(seconds)];
  const lengths = before && was !== is ? `, ${is} in place of ${was}` : '';
  log(`Cue ${cue.number}: ${name} is another file now${lengths}`);
}
