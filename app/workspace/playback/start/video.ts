import { errorText } from '../../../morvane-core/error-text';
import { fileNameOf } from '../../../morvane-core/file-address';
import { getCueAudioOutput } from '../../show-model';
import type { Engine } from '../engine';
import { CueError, during, insistOnRunning, type Run, untilResumed } from '../run';
import { voiceOf } from '../voices';
import type { Start } from './index';

const NO_FILE =
  'Video output needs the real local file path. Re-add this video from disk if it was loaded as a browser blob.';

/** The picture plays on its output. Its sound comes from a native engine when one is selected. */
export function createVideoStart(engine: Engine): Start {
  const { services } = engine;

  function show(run: Run, atSeconds: number, sound: 'output' | 'native' | 'none'): Promise<void> {
    insistOnRunning(run);
    return services.video.start(run, { atSeconds, sound, launch: run.launch?.pictures });
  }

  /** Picture and sound begin together. False when the engine can't play the sound. */
  async function playWithNativeSound(run: Run, at: number): Promise<boolean> {
    const { transport, video, log } = services;
    await during(run, show(run, at, 'native'));
    insistOnRunning(run);
    const voice = voiceOf(run, transport);
    run.decks.push(voice);
    try {
      await during(run, transport.startNative(run, at));
      await during(run, run.launch?.join({ run, at }));
      await untilResumed(run);
      await during(run, transport.release([run]));
    } catch (error) {
      await during(run, voice.stop?.());
      run.decks.splice(run.decks.indexOf(voice), 1);
      log(`Native video audio is unavailable, so the output plays it: ${errorText(error)}`);
      return false;
    }
    video.release(run);
    return true;
  }

  async function play(run: Run): Promise<number> {
    const { media, transport } = services;
    const hasSound = media.resolveCueEmbeddedAudioState(run.cue) !== false;
    const by = hasSound ? await during(run, transport.getCuePlaybackAuthority(run.cue)) : 'none';
    await untilResumed(run);
    const at = run.startAtSeconds;
    if (by !== 'native' || !(await playWithNativeSound(run, at))) {
      await during(run, show(run, at, hasSound ? 'output' : 'none'));
      await during(run, run.launch?.join({ run, at }));
    }
    return at;
  }

  return async (run) => {
    const { media, video, mixer } = services;
    if (media.getCueVideoOutputSrc(run.cue) === null) throw new CueError(NO_FILE);
    run.lockedAudioOutputDeviceId = getCueAudioOutput(run.cue, services.settings.document);
    run.decks.push({
      pause: () => video.pause(run),
      resume: () => video.resume(run),
      seek: (seconds) => video.seek(run, seconds),
      releaseLoop: () => video.updateLoop(run),
      stop: () => video.stop(run),
    });
    const at = await play(run).catch((error) => {
      throw new CueError(
        `Video output error: ${fileNameOf(run.cue.file ?? '')}: ${errorText(error)}`,
      );
    });
    engine.beginCue(run, at);
    mixer.fades.beginCueFadeIn(run);
    mixer.fades.armNaturalCueFadeOut(run, run.startAtSeconds);
  };
}
