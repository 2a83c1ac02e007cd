import { getTimecodeRateInfo } from '../../../morvane-core/timecode';
import type { Engine } from '../engine';
import { during } from '../run';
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
    await during(run, control.startTimecodeCue(run));
    engine.beginCue(run);
  };
}
