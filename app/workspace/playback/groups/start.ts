import { getGroupPlaybackMode } from '../../show-model';
import type { Engine } from '../engine';
import type { Start } from '../start';
import { playAll } from './all';
import { playPlaylist } from './playlist';
import { playRandom } from './random';

const MODES = {
  All: { play: playAll, how: 'with all child cues together' },
  Playlist: { play: playPlaylist, how: 'as playlist from top to last' },
  Random: { play: playRandom, how: 'in random playback mode' },
};

export function createGroupStart(engine: Engine): Start {
  return (run) => {
    const { cue, startAtSeconds } = run;
    const playbackMode = getGroupPlaybackMode(cue);
    const { play, how } = MODES[playbackMode];
    engine.services.log(`Starting group ${cue.number} ${cue.name} ${how}`);
    engine.beginCue(run, { playbackMode });
    run.group = play(engine, run);
    run.group.begin(startAtSeconds);
  };
}
