import { ensureVideoDefaults } from '../../morvane-core/video/outputs';
import { followVideoOutput } from '../../morvane-core/video/video-routes';
import type { WorkingCopy } from '../working-copy';
import type { Command } from './commands';
import { type History, NO_HISTORY, recordStep, takeStep } from './history';
import { isSameLayer, type Mapping, type Selected, type Selection, selectedOf } from './mapping';

/** The outputs of the working copy, one step of undo at a time. */
export interface MappingEditor {
  readonly mapping: Mapping;
  readonly selected: Selected | undefined;
  /** Chooses an output or a layer. That is no step for Undo. */
  select(selection: Selection): void;
  /** Does something in one step for Undo. */
  run(command: Command): void;
  /**
   * A step that goes on, such as a drag or a word that is typed. Under the same name the command
   * takes the place of the one before: it is given the mapping as it was when the step began.
   */
  go(step: string, command: Command): void;
  end(): void;
  /** Takes the step that goes on back, as if it had never begun. False when there is none. */
  cancel(): boolean;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  undo(): void;
  redo(): void;
}

/** A step that goes on. */
interface OpenStep {
  readonly step: string;
  readonly before: Mapping;
  /** The output for new films, by its name from before the step. */
  newFilmsOn: string;
  /** What the step has made of that name. */
  followed: string;
}

export function createMappingEditor(copy: WorkingCopy, onChange: () => void): MappingEditor {
  let selection: Selection = { outputId: 'default-video-output', layer: null };
  let history: History = NO_HISTORY;
  let open: OpenStep | null = null;
  const read = (): Mapping => ({ outputs: copy.document.video.outputProfiles, selection });
  /** The output for new films. The settings know it by its name alone. */
  const readNewFilmsOn = () => copy.document.cueDefaults.routing.videoOutput;
  /** The mapping as this editor has left it. */
  let known = read();

  /**
   * `before` and `newFilmsOn` are what the step began with: a name that is being typed may be that of
   * another output for a moment.
   */
  function write(next: Mapping, before = read(), newFilmsOn = readNewFilmsOn()): void {
    selection = next.selection;
    const followed = followVideoOutput(newFilmsOn, before.outputs, next.outputs);
    copy.edit(({ video, cueDefaults }) => {
      video.outputProfiles = [...next.outputs];
      cueDefaults.routing.videoOutput = followed;
    });
    known = read();
    onChange();
  }

  function writeOpen(open: OpenStep, next: Mapping): void {
    const chosen = readNewFilmsOn();
    // Meanwhile another one was chosen on its own page.
    if (chosen !== open.followed) {
      open.newFilmsOn = followVideoOutput(chosen, read().outputs, open.before.outputs);
    }
    write(next, open.before, open.newFilmsOn);
    open.followed = readNewFilmsOn();
  }

  function end(): void {
    if (open) history = recordStep(history, open.before, read());
    open = null;
  }

  function go(step: string, command: Command): void {
    if (open?.step !== step) end();
    const before = open?.before ?? read();
    const next = command(before);
    if (next === before && !open) return;
    const newFilmsOn = readNewFilmsOn();
    open ??= { step, before, newFilmsOn, followed: newFilmsOn };
    writeOpen(open, next);
  }

  function move(way: 'undo' | 'redo'): void {
    end();
    const taken = takeStep(history, way, read());
    if (!taken) return;
    history = taken.history;
    write(taken.mapping);
  }

  copy.onTakeOver((from) => {
    copy.learn(({ video }) => {
      video.outputProfiles = ensureVideoDefaults(video.outputProfiles);
    });
    end();
    // Another show took the place of what was being mapped: one step back brings it again.
    if (from === 'elsewhere') history = recordStep(history, known, read());
    known = read();
    onChange();
  });

  return {
    get mapping() {
      return read();
    },
    get selected() {
      return selectedOf(read());
    },
    select(next) {
      const isSame =
        next.outputId === selection.outputId && isSameLayer(next.layer, selection.layer);
      if (isSame) return;
      end();
      selection = next;
      onChange();
    },
    run(command) {
      end();
      go('', command);
      end();
    },
    go,
    end,
    cancel() {
      const cancelled = open;
      open = null;
      if (cancelled) writeOpen(cancelled, cancelled.before);
      return cancelled !== null;
    },
    get canUndo() {
      return history.undo.length > 0 || open !== null;
    },
    get canRedo() {
      return history.redo.length > 0;
    },
    undo: () => move('undo'),
    redo: () => move('redo'),
  };
}
