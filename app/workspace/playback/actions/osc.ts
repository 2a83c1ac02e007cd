import { getOscCueValidation } from '../../show-model';
import type { Engine } from '../engine';
import type { Start } from '../start';

/** Sends an OSC message. Whatever comes of that, the cue is done. */
export function createOscStart(engine: Engine): Start {
  const { services } = engine;
  return async (run) => {
    const { bridge, settings, log } = services;
    const { oscProfileId, oscMessage = '' } = run.cue;
    engine.beginCue(run);
    const { ok, message } = getOscCueValidation(run.cue, settings.document.network.profiles);
    if (ok) {
      const address = oscMessage.trim();
      const reply = await bridge.sendOsc(oscProfileId, address);
      log(
        reply.ok
          ? `OSC Cue sent ${address}`
          : `OSC Cue failed: ${reply.error || 'sendOsc returned false'}`,
      );
    } else {
      log(`OSC Cue skipped: ${message}`);
    }
    engine.completeActiveCue(run);
  };
}
