import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { Entering } from './enter';
import type { Field } from './field';
import { CONTROL_TYPES, MEDIA_TYPES, sourceField } from './fields/general';
import type { HotKeyCapture } from './hot-key-capture';
import type { MidiCapture } from './midi-capture';

/** The buttons beside the fields. They store by the same road. */

interface Command {
  readonly id: string;
  /** The types that it is for, one cue at a time; without them it takes all that are selected. */
  readonly forOne?: readonly string[] | 'all';
  run(cues: readonly Cue[]): void;
}

export interface Commands {
  /** Lets only those be pressed that can act on these cues. */
  draw(cues: readonly Cue[]): void;
}

export function bindCommands(
  services: Needs<'bridge' | 'editInProgress'>,
  { enter, store }: Entering,
  targetField: Field,
  hotKey: HotKeyCapture,
  midi: MidiCapture,
): Commands {
  const commands: readonly Command[] = [
    {
      id: 'propFileBrowse',
      forOne: MEDIA_TYPES,
      async run(cues) {
        const path = await services.bridge.showOpenTarget();
        // Meanwhile another cue may be selected: the file is for the one that it was asked for.
        if (path) enter(sourceField, cues, path);
      },
    },
    { id: 'propFileClear', forOne: MEDIA_TYPES, run: (cues) => enter(sourceField, cues, '') },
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
    (!forOne || (others.length === 0 && (forOne === 'all' || forOne.includes(first.type))));
  return {
    draw(cues) {
      for (const command of commands) {
        findElement(command.id, HTMLButtonElement).disabled = !canRun(command, cues);
      }
    },
  };
}
