import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { isNativeAudioAuthorityCue } from '../preparation/preparation-plan';

/**
 * What makes a cue heard: with a native engine selected, every cue that it can play, and nothing
 * else may. The main process only follows, for its diagnostics.
 */
export function createEngineChoice(services: Needs<'bridge' | 'settings'>) {
  let told = '';

  return async function getCuePlaybackAuthority(cue: Cue): Promise<'native' | 'standard'> {
    const { engine } = services.settings.document.audio;
    if (engine !== told) {
      told = engine;
      services.bridge.setAudioAuthoritySelectedEngine(engine);
    }
    return engine !== 'standard' && isNativeAudioAuthorityCue(cue) ? 'native' : 'standard';
  };
}
