import { errorText } from '../../../morvane-core/error-text';
import { fileNameOf } from '../../../morvane-core/file-address';
import { asPlayed, getCueAudioOutput, setCueRuntimeState } from '../../show-model';
import { beginMedia } from '../begin-media';
import type { Engine } from '../engine';
import { isMediaOver } from '../run/phase';
import { CueError, during, insistOnRunning, type Run } from '../run/run';
import type { Start } from './index';
import { createVoiceDeck } from './voice-deck';

/** Plays Audio cues through the selected native engine or the page's player; never by a detour. */
export function createAudioStart(engine: Engine): Start {
  const { services } = engine;

  /** Resolves when the cue sounds. */
  async function playNative(run: Run): Promise<void> {
    const { transport } = services;
    insistOnRunning(run);
    setCueRuntimeState(run.cue, 'PREPARING', 'Preparing audio runtime');
    services.log(`Preparing cue ${run.cue.number} ${run.cue.name} (${run.cue.type})`);
    run.decks.push(createVoiceDeck(run, transport));
    const voice = { run, at: run.startAtSeconds };
    await during(run, transport.startNative(run, voice.at));
    await during(run, run.launch?.join(voice) ?? beginMedia([voice], run, engine));
  }

  return async (run) => {
    const { transport, media } = services;
    const source = media.getCueAudioSrc(run.cue);
    if (source === null) throw new CueError('Audio cue has no playable source');
    run.lockedAudioOutputDeviceId = getCueAudioOutput(run.cue, services.settings.document);
    // The group says meanwhile with whom the cue begins: that is `run.launch`.
    const by = await during(run, transport.getCuePlaybackAuthority());
    if (by !== 'native') {
      run.launch?.leave(run);
      transport.notePcmProbe(run.cue);
    }
    try {
      await (by === 'native' ? playNative(run) : engine.startPlayer(run, source));
    } catch (error) {
      const text = `${fileNameOf(asPlayed(run).file ?? '')}: ${errorText(error)}`;
      if (by === 'native' && !isMediaOver(run)) {
        const { number, name } = run.cue;
        services.bridge.markNativeWasapiAuthorityFailure(text, {
          cueNumber: number,
          cueName: name,
        });
      }
      throw new CueError(`Audio play error: ${text}`);
    }
    engine.beginCue(run);
  };
}
