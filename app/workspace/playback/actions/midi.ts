import { getMidiReadiness } from '../../../morvane-core/control/midi-readiness';
import { midiProfiles } from '../../../morvane-core/settings/midi-profiles';
import { buildMidiCueMessage } from '../../show-model';
import type { Engine } from '../engine';
import { during, untilResumed } from '../run/run';
import type { Start } from '../start';

/** Sends a MIDI message. Whatever comes of that, the cue is done. */
export function createMidiStart(engine: Engine): Start {
  const { services } = engine;
  return async (run) => {
    const { bridge, settings, log } = services;
    const { cue } = run;
    // Devices come and go.
    const outputs = await during(run, bridge.midiListOutputs());
    await untilResumed(run);
    engine.beginCue(run);
    const profiles = midiProfiles(settings.document.control.midi);
    const ready = getMidiReadiness(cue.midiProfileId, profiles, outputs);
    if (ready.ok) {
      const { bytes, description } = buildMidiCueMessage(cue);
      const reply = await bridge.midiSendMessage(ready.output?.id, bytes);
      log(
        reply.ok
          ? `MIDI Cue sent ${description}`
          : `MIDI Cue failed: ${reply.error || 'send failed'}`,
      );
    } else {
      log(`MIDI Cue skipped: ${ready.message}`);
    }
    engine.completeActiveCue(run);
  };
}
