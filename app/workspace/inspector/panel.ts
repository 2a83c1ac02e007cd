/*
 * Puts the inspector's fields, readouts, captures and commands together and keeps them in step
 * with the selected cues. News from the show, the selection, the tab or the devices ends in a
 * draw, mostly through drawSoon, which gathers requests into one per frame. A draw reads the cues
 * and the tab afresh and hands them to each part, so callers pass nothing along. Entries go the
 * other way, through the entering object that the fields, the captures and the commands share. The
 * lists of MIDI devices are the only state kept here.
 */
import type { MidiDevice } from '../../morvane-core/control/shortcuts';
import { midiProfiles } from '../../morvane-core/settings/midi-profiles';
import { oncePerFrame } from '../../page/once-per-frame';
import { holdWhilePressed } from '../hold-while-pressed';
import type { Needs } from '../services';
import type { Inspector } from '.';
import { audioActionFields } from './actions/audio';
import { fadeFields } from './actions/fade';
import { createMidiFields, createMidiStatus } from './actions/midi';
import { createNetworkNames } from './actions/network-names';
import { createOscFields, createOscStatus } from './actions/osc';
import { createTimecodeFields, timecodeMixerWarning } from './actions/timecode';
import { createHotKeyCapture } from './capture/hot-key-capture';
import { createMidiCapture } from './capture/midi-capture';
import { bindCommands } from './commands';
import { createFieldEditing } from './editing/edit-fields';
import { createEntering } from './editing/enter';
import type { Field } from './editing/field';
import { cueEditorFields } from './fields/cue-editor';
import { createTargetField, generalFields, sourceField, statusColorField } from './fields/general';
import { letLoopCountBeTyped } from './fields/loop-count';
import { getListeningProfileChoices } from './fields/midi-profile-choices';
import { createRoutingFields } from './fields/routing';
import { runModeFields } from './fields/run-mode';
import { createTriggerFields } from './fields/triggers';
import { createPreview } from './preview';
import { drawReadouts, type Readout } from './readout';
import { notifySettingsVideoPreview } from './routing/preview-record';
import { createRoutingReadouts } from './routing/readouts';
import { drawRowsOfTypes } from './rows-of-types';
import type { PropertiesTab } from './tabs';

/** Shows what the selected cues hold, and changes it there. */
export type Panel = Pick<
  Inspector,
  | 'drawSoon'
  | 'stopGeneralPreview'
  | 'refreshNetworkStatusProfiles'
  | 'refreshAutomationMidiProfiles'
>;

export type PanelNeeds = Needs<
  | 'bridge'
  | 'clock'
  | 'settings'
  | 'control'
  | 'show'
  | 'playback'
  | 'transport'
  | 'mixer'
  | 'media'
  | 'video'
  | 'cueList'
  | 'inspector'
  | 'workspaceWindow'
  | 'editInProgress'
  | 'log'
>;

/**
 * Meant to be called once for the page, as it adds listeners that are never removed.
 */
export function createPanel(services: PanelNeeds): Panel {
  const { bridge, show, settings, inspector, workspaceWindow, editInProgress } = services;
  // The function draw is hoisted, so it can be named here, but it uses constants set further down.
  // It must not run before they are.
  const drawSoon = oncePerFrame(services.clock, draw);
  const entering = createEntering(services);
  const network = createNetworkNames(services);
  const preview = createPreview(services);
  // Null means that no list has come yet, and then no profile is marked as offline. An empty list
  // would mark them all.
  let midiInputs: readonly MidiDevice[] | null = null;
  let midiOutputs: readonly MidiDevice[] = [];

  const targetField = createTargetField(services);
  const getMidiProfiles = () => midiProfiles(settings.document.control.midi);
  // The fields by tab. A draw takes only those of the tab on show, while editing gets them all at
  // once below. The MIDI choices are made by a function, so they see the latest inputs.
  const fields: { readonly [Tab in PropertiesTab]?: readonly Field[] } = {
    basics: [...generalFields, sourceField, targetField],
    triggers: [
      ...createTriggerFields((selected) =>
        getListeningProfileChoices(getMidiProfiles(), selected, midiInputs),
      ),
      ...audioActionFields,
      ...fadeFields,
      ...createOscFields(services, network.nameOf),
      ...createMidiFields(services),
      ...createTimecodeFields(services),
    ],
    routing: createRoutingFields(services),
    mode: runModeFields,
    'time-loops': cueEditorFields,
  };
  const hotKey = createHotKeyCapture(services, entering, drawSoon);
  const midi = createMidiCapture(services, entering, drawSoon);
  // The outputs are handed over as a function too, because the variable is assigned anew after
  // each search.
  const readouts: { readonly [Tab in PropertiesTab]?: readonly Readout[] } = {
    triggers: [
      midi.assignment,
      createOscStatus(services),
      createMidiStatus(services, () => midiOutputs),
      timecodeMixerWarning,
    ],
    routing: createRoutingReadouts(services),
  };

  // Fields outside the tabs, drawn in both modes.
  const everywhere = [statusColorField];
  const editing = createFieldEditing(
    services,
    entering,
    [...Object.values(fields).flat(), ...everywhere],
    drawSoon,
  );
  const commands = bindCommands(services, entering, targetField, hotKey, midi);
  letLoopCountBeTyped();
  // In the Sequence panel clicks select other cues. There, only a drag is for those in sight.
  const pressed = '.properties-tabs, .tab-content:not(#tab-timeline), .status-system label';
  // The elements are looked up once, here, so they must be in the page already.
  for (const part of document.querySelectorAll<HTMLElement>(pressed)) {
    // Right after a GO the page draws late, and a box would still show the cue before.
    part.addEventListener('pointerdown', draw);
    holdWhilePressed(services, part);
  }

  function draw(): void {
    // The fields follow the cues being edited, while the preview follows the current cue of the
    // visible selection. The two are read separately.
    const { cues } = editInProgress;
    const tab = inspector.shownTab();
    preview.draw(show.visible.selection.current ?? undefined);
    if (cues[0]) notifySettingsVideoPreview(services, cues[0]);
    editing.draw(everywhere, cues);
    // Show mode hides the rest.
    if (!workspaceWindow.canEditWorkspace()) return;
    // A tab without fields or readouts of its own draws an empty list.
    editing.draw(fields[tab] ?? [], cues);
    drawReadouts(readouts[tab] ?? [], cues);
    drawRowsOfTypes(tab, cues);
    commands.draw(cues);
    hotKey.draw();
    midi.draw();
  }

  /** Looks for the MIDI outputs when a MIDI cue is shown, to say whether it can send. */
  async function lookForMidiOutputs(): Promise<void> {
    // Only the first selected cue decides. Other cues and tabs ask the bridge for nothing.
    if (inspector.shownTab() !== 'triggers' || editInProgress.cues[0]?.type !== 'MIDI') return;
    // A failed search counts as no outputs, so the promise never rejects for that reason and
    // callers needn't wait for it.
    midiOutputs = await bridge.midiListOutputs().catch(() => []);
    drawSoon();
  }

  function cancelCaptures(): void {
    hotKey.cancel();
    midi.cancel();
  }

  // Runs when the edited cues or the tab change. A capture still waiting for a key or a MIDI
  // message ends here, so it doesn't carry over to what is shown next.
  function showOthers(): void {
    cancelCaptures();
    void lookForMidiOutputs();
  }

  show.onChange((changes) => {
    // News about nothing but the file leaves the fields as they are. One other change among them
    // is enough for a draw.
    if (changes.some(({ what }) => what !== 'file')) drawSoon();
  });
  editInProgress.onChange(showOthers);
  inspector.onTabShown(showOthers);
  // Only Edit mode shows the fields, only Show mode the preview.
  workspaceWindow.onModeChange(cancelCaptures);
  // The first draw, asked for once all parts exist.
  drawSoon();

  return {
    drawSoon,
    stopGeneralPreview: preview.stopGeneralPreview,
    // The draw waits for the refresh, so that the new names are there to be shown.
    async refreshNetworkStatusProfiles() {
      await network.refresh();
      drawSoon();
    },
    refreshAutomationMidiProfiles(inputs) {
      // Stored before the draw is asked for, so that the marks for offline profiles fit the new
      // inputs. The outputs arrive later and bring a draw of their own.
      midiInputs = inputs;
      // A device that was plugged in or out may have had an output as well.
      void lookForMidiOutputs();
      drawSoon();
    },
  };
}
