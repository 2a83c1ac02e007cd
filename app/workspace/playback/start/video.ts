import { errorText } from '../../../morvane-core/error-text';
import { fileNameOf } from '../../../morvane-core/file-address';
import { asPlayed, type Cue, getCueAudioOutput } from '../../show-model';
import type { VideoStart } from '../../video';
import { beginMedia } from '../begin-media';
import type { Engine } from '../engine';
import { CueError, during, insistOnRunning, type ReadyMedia, type Run } from '../run/run';
import type { Start } from './index';
import { createVoiceDeck } from './voice-deck';

const NO_FILE =
  'Video output needs the real local file path. Re-add this video from disk if it was loaded as a browser blob.';

/** The picture plays on its output. Its sound comes from a native engine when one is selected. */
export function createVideoStart(engine: Engine): Start {
  const { services } = engine;

  /** Resolves when the film is heard or seen. */
  async function show(run: Run, sound: VideoStart['sound'], readied?: Promise<void>) {
    insistOnRunning(run);
    const at = run.startAtSeconds;
    const picture = services.video.start(run, { atSeconds: at, sound });
    const media = { run, at, picture };
    const begun = begin(media, readied);
    // A picture that fails early fails the start. Later its output's error ends the cue.
    await during(run, Promise.race([begun, picture.then(() => begun)]));
  }

  async function begin(media: Required<ReadyMedia>, readied?: Promise<void>): Promise<void> {
    const { run, picture } = media;
    await during(run, readied);
    if (!run.launch?.picturesFollow) await during(run, picture);
    await (run.launch?.join(media) ?? beginMedia([media], run, engine));
  }

  /** The show may not know yet that a film is silent. Nothing is wrong with that. */
  async function tellFailure(cue: Cue, error: unknown): Promise<void> {
    const { media, log } = services;
    await media.updateCueDurationFromSource([cue]);
    if (media.resolveCueEmbeddedAudioState(cue) === false) return;
    log(`Native video audio is unavailable, so the output plays it: ${errorText(error)}`);
  }

  /** False when the engine can't play the sound. */
  async function showWithNativeSound(run: Run): Promise<boolean> {
    const { transport, watchdogLog } = services;
    insistOnRunning(run);
    const voice = createVoiceDeck(run, transport);
    let failure: unknown = null;
    run.decks.push(voice);
    const readied = transport.startNative(run, run.startAtSeconds).catch((error) => {
      failure = error;
      throw error;
    });
    try {
      await show(run, 'native', readied);
      const { number, name } = run.cue;
      const details = { cueId: run.id, cueNumber: number, cueName: name };
      watchdogLog('video-audio-native-ownership-started', details);
      return true;
    } catch (error) {
      await during(run, voice.stop?.());
      run.decks.splice(run.decks.indexOf(voice), 1);
      if (failure === null) throw error;
      void tellFailure(run.cue, error);
      return false;
    }
  }

  async function play(run: Run): Promise<void> {
    const { media, transport } = services;
    if (media.resolveCueEmbeddedAudioState(run.cue) === false) return show(run, 'none');
    // The group says meanwhile with whom the cue begins: that is `run.launch`.
    const by = await during(run, transport.getCuePlaybackAuthority());
    if (by !== 'native') return show(run, 'output');
    if (!(await showWithNativeSound(run))) await show(run, 'output-if-possible');
  }

  return async (run) => {
    const { media, video } = services;
    if (media.getCueVideoOutputSrc(run.cue) === null) throw new CueError(NO_FILE);
    run.lockedAudioOutputDeviceId = getCueAudioOutput(run.cue, services.settings.document);
    run.decks.push({
      kind: 'picture',
      releaseLoop: () => video.updateLoop(run),
      stop: () => video.stop(run),
    });
    await play(run).catch((error) => {
      throw new CueError(
        `Video output error: ${fileNameOf(asPlayed(run).file ?? '')}: ${errorText(error)}`,
      );
    });
    engine.beginCue(run);
  };
}
