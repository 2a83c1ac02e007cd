import { errorText } from '../../../morvane-core/error-text';
import type { Engine } from '../engine';
import { isMediaOver } from '../run/phase';
import { during, type Run, untilResumed } from '../run/run';
import type { Start } from './index';

/** Timecode goes by the clock of its cue, and begins with the media of its group. */
export function createTimecodeStart(engine: Engine): Start {
  const { services } = engine;

  async function begin(run: Run): Promise<void> {
    await during(run, services.control.readyTimecodeCue(run));
    // The group says during that wait with whom the cue begins: that is `run.launch`.
    if (run.launch) await during(run, run.launch.join({ run, at: run.startAtSeconds }));
    await untilResumed(run);
    run.hasBegun = true;
    await during(run, services.control.startTimecodeCue(run, run.startAtSeconds));
  }

  return async (run) => {
    run.decks.push({
      pause: () => services.control.setTimecodePaused(run, true),
      // Timecode that is on its way to another place goes on from there.
      resume: () => (run.jump ? undefined : services.control.setTimecodePaused(run, false)),
      leave: () => services.control.setTimecodePaused(run, true),
      seek: () => services.control.followTimecodeMove(run),
      stop: () => services.control.stopTimecode(run),
    });
    try {
      await begin(run);
    } catch (error) {
      // What is wrong stands in the log already.
      const how = { error: errorText(error), reason: 'timecode-start-failed' };
      if (!isMediaOver(run)) engine.stopActiveCue(run, how);
      return;
    }
    engine.beginCue(run);
  };
}
