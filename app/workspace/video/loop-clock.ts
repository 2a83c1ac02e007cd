import type { Needs } from '../services';
import type { Picture } from './picture';

/**
 * The clock of a cue runs on by itself and knows of no loop. Returns what takes it back to Loop In
 * when a pass is over, by exactly the length of the loop: so a film stays with what it was started
 * with, whenever its output makes the turn. A native voice does this for its own cue.
 */
export function createLoopClock(services: Needs<'clock' | 'playback'>) {
  return (picture: Picture): void => {
    const { active, sound } = picture;
    picture.endTurning();
    if (sound === 'native' || active.pausedAt !== null) return;
    const turn = () => {
      const at = services.playback.getMediaSeconds(active);
      const seconds = picture.getSecondsAt(at);
      if (seconds !== at) services.playback.turnBack(active, at - seconds);
      const left = picture.getSecondsToTurn(seconds);
      if (Number.isFinite(left)) picture.endTurning = services.clock.after(left * 1000, turn);
    };
    turn();
  };
}
