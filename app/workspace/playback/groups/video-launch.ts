import { getVideoPlaybackMode } from '../../../morvane-core/video/video-routes';
import { beginMedia } from '../begin-media';
import type { Engine } from '../engine';
import type { Launch, ReadyMedia, Run } from '../run/run';
import { createGathering } from './gathering';

const LONGEST_WAIT_MS = 3000;

/**
 * Lets the started pictures that have zones of their own appear in the same moment, where they
 * don't begin together with sounds.
 */
export function launchVideo(engine: Engine, group: Run, started: readonly Run[]): void {
  const members = started.filter(({ cue, phase, launch }) => {
    const hasOwnZones = getVideoPlaybackMode(cue) === 'selected-zones';
    return phase === 'starting' && !launch && cue.type === 'Video' && hasOwnZones;
  });
  if (members.length < 2) return;

  const { over, dismiss } = createGathering(members, group, {
    longestWaitMs: LONGEST_WAIT_MS,
    since: 'start',
  });
  let ready: ReadyMedia[] | null = [];
  const begun = begin();
  const launch: Launch = {
    group,
    picturesFollow: false,
    join(media) {
      // A late film joins the others where they are by then.
      if (!ready) return beginMedia([media], media.run, engine);
      ready.push(media);
      dismiss(media.run);
      return begun;
    },
    leave: dismiss,
  };
  for (const run of members) run.launch = launch;

  async function begin(): Promise<void> {
    const how = await over;
    const alive = (ready ?? []).filter(({ run }) => run.phase !== 'ended');
    ready = null;
    engine.services.watchdogLog('video-group-launch-released', {
      groupActiveId: group.id,
      expectedCount: members.length,
      readyCount: alive.length,
      reason: how === 'complete' ? 'all-ready' : 'timeout',
    });
    const isLate = (run: Run) =>
      run.phase === 'starting' && !alive.some((media) => media.run === run);
    await beginMedia(alive, group, engine, alive.length > 0 ? members.filter(isLate) : []);
  }
}
