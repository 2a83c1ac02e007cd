/*
 * Assembles the control side of the page: start rules, hot keys, MIDI, OSC, timecode and the logic
 * engine, joined into one `Control` object. The parts are built first and share one `listeners`
 * object, which the start rules, hot keys, OSC commands and timecode cues all receive. Events go
 * out through `emit` to the logic engine and then to OSC feedback, while OSC commands come in
 * through `followOsc` once `bindNetworkOscBridge` has been called.
 */
import { errorText } from '../../morvane-core/error-text';
import type { Needs } from '../services';
import { isGroupCue } from '../show-model';
import type { Control } from '.';
import { externalTriggerAllowed } from './external-triggers';
import { handleShortcutKeydown } from './keyboard-shortcuts';
import { createMorvaneLogic } from './logic/engine';
import { createMidiLearn } from './midi/learn';
import { tellMissingPads } from './midi/missing-pads';
import { createProfileInputs } from './midi/profile-inputs';
import { createMidiRefresh } from './midi/refresh';
import { createRuntimeNativeMidiAuthority } from './midi/shared-inputs';
import { createMidiShortcuts, getActionOfControl } from './midi/shortcuts';
import { createOscCommands } from './osc/commands';
import { oscFeedbackForLogicEvent } from './osc/messages';
import { createClockStartRules } from './start-rules/clock';
import { createHotKeys } from './start-rules/hot-keys';
import { createListeners } from './start-rules/listeners';
import { createMidiStartRules, findCuesOfPress } from './start-rules/midi';
import { evaluateOscStartRules } from './start-rules/osc';
import { createControlTimecode } from './timecode/control-timecode';
import { createTimecodeCues } from './timecode/timecode-cues';

export function createControl(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'settings'
    | 'show'
    | 'playback'
    | 'transport'
    | 'media'
    | 'cueList'
    | 'inspector'
    | 'log'
    | 'watchdogLog'
  >,
): Control {
  const logic = createMorvaneLogic(services.clock.date, console.log);
  const listeners = createListeners(services);
  const hotKeys = createHotKeys(services, listeners);
  const controlTimecode = createControlTimecode(services);

  const runOscCommand = createOscCommands(services, listeners);
  const clockRules = createClockStartRules(services, listeners);
  const midiInputs = createRuntimeNativeMidiAuthority(services);
  const profileInputs = createProfileInputs(services, createMidiStartRules(services, listeners));
  const setupShortcutMidiRuntime = createMidiRefresh(services, midiInputs, [
    createMidiShortcuts(services),
    profileInputs,
    controlTimecode.mtc,
  ]);

  // Each receiver has its own `try`, so a failure in the logic engine doesn't keep the OSC
  // feedback from going out, and neither failure reaches the caller, who may be in the middle of
  // starting a cue.
  function emit(name: string, payload: Record<string, unknown>): void {
    try {
      logic.emit(name, payload);
    } catch (error) {
      console.warn('[Tavolen Logic] emit failed', name, errorText(error));
    }
    try {
      oscFeedbackForLogicEvent(services, name, payload.number);
    } catch (error) {
      console.warn(`No device was told of ${name}`, errorText(error));
    }
  }

  async function followOsc(address: string): Promise<void> {
    try {
      // Start rules come first: an address that one of them takes is not also run as a command.
      // The check for the `osc` source here guards the commands only.
      if (evaluateOscStartRules(services, listeners, address)) return;
      if (externalTriggerAllowed(services, 'osc')) await runOscCommand(address);
    } catch (error) {
      console.warn('OSC command failed', errorText(error));
    }
  }

  return {
    ...createTimecodeCues(services, listeners),
    ...hotKeys,
    learnMidi: createMidiLearn(services),
    whoHasControl(control) {
      const action = getActionOfControl(services, control);
      // The question is about a control, not a real message, so a full press is made up for it:
      // 127 is the highest value that a MIDI note or controller can carry.
      const press = { ...control, value: 127 };
      const cues = findCuesOfPress(listeners, press, profileInputs.profilesAt(control.deviceId));
      // The shortcut action, if there is one, stands before the cues; an empty list means that the
      // control is free.
      return [...(action ? [{ action }] : []), ...cues.map((cue) => ({ cue }))];
    },
    logic,
    emit,
    emitCue(event, cue, more) {
      const { id, number, name, type } = cue;
      // The place within the list that holds the cue, counted from 0; -1 when no list holds it.
      const index = services.show.homeOf(cue)?.cues.indexOf(cue) ?? -1;
      // `more` is spread last, so a caller can replace any of these fields. `number` is also what
      // `emit` hands to the OSC feedback.
      emit(event, { index, id, number, name, type, isGroup: isGroupCue(cue), ...more });
    },
    externalTriggerAllowed: (source) => externalTriggerAllowed(services, source),
    getControlTimecode: controlTimecode.getTimecode,
    getTriggeredCues: listeners.getTriggered,
    findSwitchedOff: listeners.findSwitchedOff,
    configureControlTimecodeRuntime: controlTimecode.configureControlTimecodeRuntime,
    setupShortcutMidiRuntime,
    tellMissingPads: () => tellMissingPads(services),
    startClockTriggers: clockRules.follow,
    resetAutomationClockTriggerState: clockRules.reset,
    handleShortcutKeydown: (event) => handleShortcutKeydown(services, hotKeys, event),
    bindNetworkOscBridge() {
      services.bridge.onNetworkOscCommand((commands) => {
        // Not awaited, so a slow command doesn't hold up the ones behind it. `followOsc` catches
        // its own errors, which leaves no rejection unhandled.
        for (const { address } of commands) followOsc(address);
      });
      let known: readonly string[] = [];
      services.bridge.onNetworkProblems((problems) => {
        // Logs a problem only if the report before didn't have it. Reports of A, then A and B,
        // then none, then A again log A, B and A.
        for (const problem of problems) if (!known.includes(problem)) services.log(problem);
        known = problems;
      });
    },
  };
}
