import { errorText } from '../../../morvane-core/error-text';
import { isMediaCue } from '../../show-model';
import { beginMedia } from '../begin-media';
import type { Engine } from '../engine';
import { CueError, getActiveBranch, type Launch, type ReadyMedia, type Run } from '../run/run';
import { createGathering } from './gathering';

const LONGEST_WAIT_MS = 15_000;
/** A film or timecode that takes longer joins the sounds later. */
const LONGEST_WAIT_FOR_OTHERS_MS = 3000;
/**
 * So long ready sounds wait for the pictures beside them. A longer wait would be felt as a late GO,
 * so a picture that takes longer joins its sound later.
 */
const GRACE_FOR_PICTURES_MS = 150;

/**
 * Lets all media that the group has just started begin in the same moment, on the native engines,
 * and their sounds on the same frame: also in groups inside it, which have no launches of their own
 * then. Where there is more to hear than films, no sound waits for a picture that takes long.
 * Timecode begins with them.
 */
export function launchMedia(engine: Engine, group: Run, started: readonly Run[]): void {
  const { settings, clock, log, watchdogLog } = engine.services;
  const members = started
    .flatMap((child) => getActiveBranch(child, engine.activeCues()))
    .filter(
      ({ cue, phase }) => phase === 'starting' && (isMediaCue(cue) || cue.type === 'Timecode'),
    );
  if (members.length < 2 || settings.document.audio.engine === 'standard') return;
  for (const run of members) run.launch?.leave(run);

  const { over, dismiss } = createGathering(members, group, {
    longestWaitMs: LONGEST_WAIT_MS,
    since: 'last ready',
  });
  const createdAt = clock.now();
  const ready: ReadyMedia[] = [];
  let hasBegun = false;
  let areOthersAwaited = true;
  const begun = begin();
  const launch: Launch = {
    group,
    picturesFollow: members.some(({ cue }) => cue.type === 'Audio'),
    join(media) {
      if (hasBegun) return beginMedia([media], media.run, engine);
      ready.push(media);
      dismiss(media.run);
      if (!areOthersAwaited) dismissOthers();
      return begun;
    },
    leave(run) {
      run.launch = null;
      dismiss(run);
    },
  };
  for (const run of members) run.launch = launch;
  group.timers.after(LONGEST_WAIT_FOR_OTHERS_MS, () => {
    areOthersAwaited = false;
    dismissOthers();
  });

  function getMissing(): Run[] {
    return members.filter(
      (run) =>
        run.launch === launch &&
        run.phase === 'starting' &&
        !ready.some((media) => media.run === run),
    );
  }

  /** Stops waiting for films and timecode, once there is anything to hear or see. */
  function dismissOthers(): void {
    if (!ready.some(({ run }) => isMediaCue(run.cue))) return;
    for (const run of getMissing()) if (run.cue.type !== 'Audio') dismiss(run);
  }

  async function picturesReady(): Promise<void> {
    await Promise.allSettled(ready.map(({ picture }) => picture));
  }

  function grace(): Promise<void> {
    return new Promise((end) => group.timers.after(GRACE_FOR_PICTURES_MS, end));
  }

  /** Throws when a sound is missing. A film or timecode may still come. */
  function insistOnSounds(): void {
    const names = getMissing()
      .filter(({ cue }) => cue.type === 'Audio')
      .map(({ cue }) => `cue ${cue.number} ${cue.name}`);
    if (names.length > 0) throw new CueError(`Not ready in time: ${names.join(', ')}.`);
  }

  function note(what: string, more?: { error: string }): void {
    watchdogLog(what, {
      groupActiveId: group.id,
      expectedCount: members.length,
      readyCount: ready.length,
      goToReleaseMs: Math.round(clock.now() - createdAt),
      ...more,
    });
  }

  async function begin(): Promise<void> {
    try {
      if ((await over) === 'late') insistOnSounds();
      await Promise.race([picturesReady(), grace()]);
      const alive = ready.filter(({ run }) => engine.isActiveCueStillRunning(run));
      hasBegun = true;
      await beginMedia(alive, group, engine, alive.length > 0 ? getMissing() : []);
      note('audio-group-launch-released');
    } catch (error) {
      // A missing sound would be noticed too late, so all are stopped.
      const how = { error: errorText(error), reason: 'audio-launch-failed' };
      log(`Cue ${group.cue.number} ${group.cue.name} can't start: ${how.error}`);
      note('audio-group-launch-cancelled', how);
      for (const run of members) if (run.launch === launch) engine.stopActiveCue(run, how);
    }
  }
}
