import type { AssignedControl } from '../../../morvane-core/control/read-control';
import { actionNames, midiControlText } from '../../../morvane-core/control/shortcuts';
import {
  formatAutomationMidiAssignment,
  normalizeAutomationMidiAssignment,
} from '../../../morvane-core/control/start-rules';
import { findElement } from '../../../page/find-element';
import { numbersText } from '../../count-text';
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

interface Asked {
  readonly cue: Cue;
  readonly profileId: string;
  /** Ends the capture; null when it has failed. */
  readonly learning: AbortController | null;
  /** What the row says in place of the cue's control. */
  said: string;
}

const profileOf = ({ startRules }: Cue) => startRules?.midiProfileId ?? '';

export function createMidiCapture(
  services: Needs<'control' | 'settings' | 'show' | 'log'>,
  { store }: Entering,
  drawSoon: () => void,
): MidiCapture {
  /** The cue for which a control is learnt, or couldn't be, with the profile that it had then. */
  let asked: Asked | null = null;

  function trace(stage: string, details: object): void {
    if (!services.settings.document.advanced.developer.debugMessages) return;
    console.log(`[Automation MIDI Capture] ${stage}`, details);
  }

  function end(reason: string, said = ''): void {
    if (asked?.learning) trace('Capture consumer released', { reason });
    asked?.learning?.abort();
    asked = asked && said ? { ...asked, learning: null, said } : null;
    drawSoon();
  }

  async function start([cue]: readonly Cue[]): Promise<void> {
    end('new-capture');
    if (!cue) return;
    const profileId = profileOf(cue);
    trace('Capture click received', { cueId: cue.id, profileId });
    const learning = new AbortController();
    const own: Asked = { cue, profileId, learning, said: '' };
    asked = own;
    if (!profileId) return end('no-profile', 'Select MIDI Profile');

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
        tellOthers(cue, midiAssignment);
      },
      learning.signal,
    );
    if (asked !== own) return;
    if (!isListening) return end('no-input', 'Profile Offline');
    trace('Capture consumer acquired', { profileId });
    // The operator is only asked now: until the capture listens, the pad may still be GO.
    own.said = 'Move MIDI control…';
    drawSoon();
  }

  /**
   * Says in the log what else the control does. Whoever has forgotten the capture pressed it for that,
   * and from now on it does both.
   */
  function tellOthers(cue: Cue, control: AssignedControl): void {
    const holders = services.control.whoHasControl(control);
    const actions = holders.flatMap((one) => ('action' in one ? actionNames[one.action] : []));
    const cues = holders.flatMap((one) => ('cue' in one && one.cue !== cue ? one.cue : []));
    const count = actions.length + cues.length;
    if (count === 0) return;
    const numbers =
      cues.length > 0 ? [`cue${cues.length > 1 ? 's' : ''} ${numbersText(cues)}`] : [];
    const others = `${[...actions, ...numbers].join(' and ')} ${count > 1 ? 'do' : 'does'}`;
    const verb = cue.startRules?.midiTriggerEnabled ? 'starts by' : 'has';
    services.log(`Cue ${cue.number} ${verb} ${midiControlText(control)} now, as ${others}`);
  }

  // With another profile, the capture goes on there, and what was said of the old one isn't so.
  services.show.onChange(() => {
    if (!asked || profileOf(asked.cue) === asked.profileId) return;
    if (asked.learning) void start([asked.cue]);
    else end('other-profile');
  });

  return {
    start,
    cancel: () => end('selection-or-cuelist-changed'),
    assignment: {
      id: ASSIGNMENT,
      read: ({ startRules = {} }) => ({
        text:
          asked?.said ||
          formatAutomationMidiAssignment(normalizeAutomationMidiAssignment(startRules)),
      }),
    },
    draw() {
      const isLearning = Boolean(asked?.learning);
      findElement(ASSIGNMENT).classList.toggle('capturing', isLearning);
      const button = findElement('propMidiCapture', HTMLButtonElement);
      button.textContent = isLearning ? 'Listening…' : 'Capture';
      if (isLearning) button.disabled = true;
    },
  };
}
