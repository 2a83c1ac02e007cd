import {
  formatAutomationMidiAssignment,
  normalizeAutomationMidiAssignment,
} from '../../../morvane-core/control/start-rules';
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { Entering } from '../editing/enter';
import type { Readout } from '../readout';

/** Learns what starts a cue from the MIDI device: the next note or controller that it sends. */
export interface MidiCapture {
  /**
   * Learns a control for the first of these cues alone: two cues that start by the same control are
   * seldom meant.
   */
  start(cues: readonly Cue[]): void;
  /** Ends the capture without a change. */
  cancel(): void;
  /** The cue's control, or how the capture goes. */
  readonly assignment: Readout;
  draw(): void;
}

const ASSIGNMENT = 'propMidiAssignment';

export function createMidiCapture(
  services: Needs<'control' | 'settings' | 'show'>,
  { store }: Entering,
  drawSoon: () => void,
): MidiCapture {
  let capture: AbortController | null = null;
  /** What the row says in place of the cue's control. */
  let message = '';

  function trace(stage: string, details: object): void {
    if (!services.settings.document.advanced.developer.debugMessages) return;
    console.log(`[Automation MIDI Capture] ${stage}`, details);
  }

  function end(reason: string, said = ''): void {
    if (capture) trace('Capture consumer released', { reason });
    capture?.abort();
    capture = null;
    message = said;
    drawSoon();
  }

  async function start([cue]: readonly Cue[]): Promise<void> {
    end('new-capture');
    if (!cue) return;
    const profileId = cue.startRules?.midiProfileId;
    trace('Capture click received', { cueId: cue.id, profileId });
    if (!profileId) return end('no-profile', 'Select MIDI Profile');

    const own = new AbortController();
    capture = own;
    drawSoon();
    const isListening = await services.control.learnMidi(
      profileId,
      (midiAssignment) => {
        trace('MIDI message received', midiAssignment);
        end('capture-complete');
        if (!services.show.homeOf(cue)) return;
        const startRules = { ...cue.startRules, midiProfileId: profileId, midiAssignment };
        store(new Map([[cue, { startRules }]]), 'Capture Automation MIDI trigger');
        trace('Cue updated', { cueId: cue.id });
      },
      own.signal,
    );
    if (capture !== own) return;
    if (!isListening) return end('no-input', 'Profile Offline');
    trace('Capture consumer acquired', { profileId });
    // The operator is only asked now: until the capture listens, the pad may still be GO.
    message = 'Move MIDI control…';
    drawSoon();
  }

  return {
    start,
    cancel: () => end('selection-or-cuelist-changed'),
    assignment: {
      id: ASSIGNMENT,
      read: ({ startRules = {} }) => ({
        text:
          message || formatAutomationMidiAssignment(normalizeAutomationMidiAssignment(startRules)),
      }),
    },
    draw() {
      findElement(ASSIGNMENT).classList.toggle('capturing', capture !== null);
      const button = findElement('propMidiCapture', HTMLButtonElement);
      button.textContent = capture ? 'Listening…' : 'Capture';
      if (capture) button.disabled = true;
    },
  };
}
