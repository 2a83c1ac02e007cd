import { normalizeVideoPlaybackMode } from '../../../morvane-core/video-routes';
import { getCueTypeName } from '../../show-model';
import type { Engine } from '../engine';
import { type Launch, type Run, untilResumed } from '../run';
import { createGathering } from './gathering';

const LONGEST_WAIT_MS = 3000;

/** Lets the pictures among these that share a surface appear in the same moment. */
export function launchVideo({ services }: Engine, group: Run, started: readonly Run[]): void {
  const members = started.filter(({ cue, phase }) => {
    const mode = normalizeVideoPlaybackMode(
      cue.videoRouting?.playbackMode || cue.videoPlaybackMode,
    );
    return phase === 'starting' && getCueTypeName(cue) === 'video' && mode === 'selected-zones';
  });
  if (members.length < 2) return;

  const { over, release } = createGathering(members, group, LONGEST_WAIT_MS);
  const id = `video-group-${members.map((run) => run.id).join('-')}`;
  const launch: Launch = {
    pictures: { id, size: members.length },
    async join({ run }) {
      release(run);
      await over;
      await untilResumed(group);
      // Shows all that are ready, so one that is late appears by itself.
      services.video.releaseGroupLaunch(id);
    },
    leave: release,
  };
  for (const run of members) run.launch = launch;
}
