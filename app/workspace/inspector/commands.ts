import { findElement } from '../../page/find-element';
import type { Needs } from '../services';
import { CONTROL_TYPES, type Cue, type CueType, isOneOf, MEDIA_SOURCE_TYPES } from '../show-model';
import type { HotKeyCapture } from './capture/hot-key-capture';
import type { MidiCapture } from './capture/midi-capture';
import type { Entering } from './editing/enter';
import type { Field } from './editing/field';
import { sourceField } from './fields/general';

/** The buttons beside the fields. They store in the same way as the fields, by `Entering`. */

interface Command {
  readonly id: IdInHtml;
  /**
   * The types of cues that the command is for, one cue at a time. Without it, the command is for
   * all selected cues at once.
   */
  readonly forOne?: readonly CueType[] | 'all';
  run(cues: readonly Cue[]): void;
}

export interface Commands {
  /** Enables the buttons that can act on these cues, and no others. */
  draw(cues: readonly Cue[]): void;
}

export function bindCommands(
  services: Needs<'bridge' | 'editInProgress' | 'log'>,
  { enter, store }: Entering,
  targetField: Field,
  hotKey: HotKeyCapture,
  midi: MidiCapture,
): Commands {
  const commands: readonly Command[] = [
    {
      id: 'propFileBrowse',
      forOne: MEDIA_SOURCE_TYPES,
      async run(cues) {
        const path = await services.bridge.showOpenTarget();
        // While the operator chooses a file, another cue may be selected. The file is for the cue
        // that it was asked for.
        if (typeof path === 'string') enter(sourceField, cues, path);
        else if (path) services.log(`Browse failed: ${path.error}`);
      },
    },
    {
      id: 'propFileClear',
      forOne: MEDIA_SOURCE_TYPES,
      run: (cues) => enter(sourceField, cues, ''),
    },
    { id: 'propActionClear', forOne: CONTROL_TYPES, run: (cues) => enter(targetField, cues, '') },
    { id: 'propHotCueCapture', run: hotKey.start },
    { id: 'propHotCueClear', run: hotKey.clear },
    { id: 'propMidiCapture', run: midi.start },
    {
      id: 'propMidiClear',
      forOne: 'all',
      run([cue]) {
        midi.cancel();
        if (!cue?.startRules?.midiAssignment) return;
        const startRules = { ...cue.startRules, midiAssignment: null };
        store(new Map([[cue, { startRules }]]), 'Clear Automation MIDI trigger');
      },
    },
  ];
  for (const { id, run } of commands) {
    findElement(id).addEventListener('click', () => run(services.editInProgress.cues));
  }

  const canRun = ({ forOne }: Command, [first, ...others]: readonly Cue[]) =>
    first !== undefined &&
    (!forOne || (others.length === 0 && (forOne === 'all' || isOneOf(forOne, first))));
  return {
    draw(cues) {
      for (const command of commands) {
        findElement(command.id, HTMLButtonElement).disabled = !canRun(command, cues);
      }
    },
  };
}
