import type { MidiPort } from '../../../bridge/requests/midi';
import { normalizeTimecodeSource } from '../../../morvane-core/control/timecode';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/** How long a device that was plugged in or pulled out may go unnoticed. */
const PAUSE_MS = 3000;

/**
 * Keeps an eye on the MIDI outputs as long as a cue of the show sends to one. Answers the outputs
 * of the last look, undefined before the first; `onNews` is called when that changes.
 */
export function watchMidiOutputs(
  { bridge, clock, show }: Needs<'bridge' | 'clock' | 'show'>,
  onNews: () => void,
): () => readonly MidiPort[] | undefined {
  let outputs: readonly MidiPort[] | undefined;

  async function look(): Promise<void> {
    if (show.lists.some(({ cues }) => cues.some(sendsMidi))) {
      const before = namesOf(outputs);
      outputs = await bridge.midiListOutputs().catch(() => outputs);
      if (namesOf(outputs) !== before) onNews();
    }
    clock.after(PAUSE_MS, look);
  }

  clock.after(0, look);
  return () => outputs;
}

function sendsMidi({ type, timecodeSource }: Cue): boolean {
  return (
    type === 'MIDI' || (type === 'Timecode' && normalizeTimecodeSource(timecodeSource) === 'mtc')
  );
}

const namesOf = (ports?: readonly MidiPort[]) => ports && JSON.stringify(ports.map(({ id }) => id));
