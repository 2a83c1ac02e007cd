import type { AudioEngine } from '../../../bridge/requests/audio-authority';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/**
 * What makes a cue heard: the selected engine, and never another one. The main process only follows,
 * for its diagnostics, and no start waits for it.
 */
export function createEngineChoice(services: Needs<'bridge' | 'settings' | 'watchdogLog'>) {
  async function tellMainProcess({ type, file }: Cue, engine: AudioEngine): Promise<void> {
    const { bridge, watchdogLog } = services;
    bridge.setAudioAuthoritySelectedEngine(engine);
    const reply = await bridge.decidePlaybackAuthority({ type, file, selectedAudioEngine: engine });
    if (!reply.ok) watchdogLog('audio-authority-decision-error', { error: reply.error });
  }

  return async function getCuePlaybackAuthority(cue: Cue): Promise<'native' | 'standard'> {
    const { engine } = services.settings.document.audio;
    tellMainProcess(cue, engine);
    return engine === 'standard' ? 'standard' : 'native';
  };
}
