import { getTimecodeRateInfo } from '../../../morvane-core/control/timecode';
import { errorText } from '../../../morvane-core/error-text';
import type { Engine } from '../engine';
import { isMediaOver } from '../run/phase';
import { during, untilResumed } from '../run/run';
import type { Start } from './index';

/** Timecode keeps its own clock; its end is reported to playback. */
export function createTimecodeStart(engine: Engine): Start {
  const { services } = engine;
  return async (run) => {
    const { control } = services;
    run.decks.push({
      pause: () => control.setTimecodePaused(run, true),
      resume: () => control.setTimecodePaused(run, false),
      async seek(seconds) {
        const position = control.getTimecode(run);
        if (!position) return;
        const frames = Math.round(seconds * getTimecodeRateInfo(position.frameRate).actualFps);
        await control.seekTimecode(run, position.fromFrame + frames);
      },
      stop: () => control.stopTimecode(run),
    });
    try {
      await during(run, control.startTimecodeCue(run));
    } catch (error) {
      // What is wrong stands in the log already.
      const how = { error: errorText(error), reason: 'timecode-start-failed' };
      if (!isMediaOver(run)) engine.stopActiveCue(run, how);
      return;
    }
    await untilResumed(run);
    engine.beginCue(run, 0);
  };
}
