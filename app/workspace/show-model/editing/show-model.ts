import { countText } from '../../count-text';
import type { Needs } from '../../services';
import type { Cue } from '../cue/cue';
import type { EditStep, ShowModel, ShowWriter, UndoneStep } from '../show';
import { changesOf, createAnnouncer } from './announce';
import { type Direction, History } from './history';
import { settle } from './settle';
import { createShowState, type Step } from './show-state';
import { goBack, hasRows, wayBack } from './way-back';

interface RunningStep extends Partial<UndoneStep> {
  readonly step: Step;
}

/** How long the status bar says what was taken back: the cue may be out of sight. */
const SAID_MS = 4000;

export function createShowModel(
  services: Needs<'log' | 'workspaceWindow' | 'playback'>,
): ShowModel {
  const state = createShowState();
  const { write } = state;
  const history = new History();
  const { listen, announce } = createAnnouncer(services);
  let running: RunningStep | null = null;
  let gesture: object | undefined;

  /**
   * Runs a step. When something in it fails, the show is as it was before. `remember` gets what the
   * step has changed, and the cues in which `change` itself has written.
   */
  function run<T>(
    { keepOrder }: { keepOrder: boolean },
    change: () => T,
    remember: (ran: RunningStep, written: readonly Cue[]) => void,
  ): T {
    const step = state.begin();
    const own: RunningStep = { step };
    running = own;
    let result: T;
    let written: readonly Cue[];
    try {
      result = change();
      written = [...step.fields.keys()];
      const canEdit = services.workspaceWindow.canEditWorkspace();
      settle(state, step, { keepOrder, playback: services.playback, canEdit });
    } catch (error) {
      state.takeBack(step);
      throw error;
    } finally {
      state.end();
      running = null;
    }
    history.keepLists(state.lists);
    remember(own, written);
    announce(changesOf(state, step));
    return result;
  }

  function edit<T>(how: EditStep, change: (write: ShowWriter) => T): T {
    if (!running) {
      return run(
        { keepOrder: false },
        () => edit(how, change),
        ({ step, undo, begunIn }, written) => {
          const entry = undo ? wayBack(state, step, undo, begunIn) : null;
          if (!entry) return;
          const label = `${entry.label} of ${nameCues(written, step)}`;
          history.push(hasRows(entry) ? entry : { ...entry, label, gesture });
        },
      );
    }
    const { step } = running;
    const { counts } = step;
    if ('undo' in how && how.undo !== false) {
      running.undo ??= how.undo;
      running.begunIn ??= how.begunIn;
    }
    step.counts = !('unsaved' in how);
    try {
      return change(write);
    } finally {
      step.counts = counts;
    }
  }

  function travel(direction: Direction): void {
    const entry = history.next(direction);
    if (entry) {
      run(
        { keepOrder: true },
        () => goBack(state, entry, services),
        ({ step }) => history.follow(direction, wayBack(state, step, entry.label)),
      );
    }
    const name = direction === 'undo' ? 'Undo' : 'Redo';
    const said = entry ? `${name}: ${entry.label}` : `Nothing to ${direction}`;
    services.log(said);
    services.workspaceWindow.setTemporaryStatusMessage(said, SAID_MS);
  }

  return {
    get lists() {
      return state.lists;
    },
    get visible() {
      return state.visible;
    },
    get file() {
      return state.file;
    },
    homeOf: state.homeOf,
    edit,
    onChange: listen,
    gesture(own, change) {
      const outer = gesture;
      gesture = own;
      try {
        return change();
      } finally {
        gesture = outer;
      }
    },
    giveUp(given) {
      const entries = history.entriesOf(given);
      if (entries.length === 0) return;
      const restoreAll = () => {
        for (const entry of entries) goBack(state, entry, services);
      };
      run({ keepOrder: true }, restoreAll, () => history.forget(given));
    },
    undoCueEdit: () => travel('undo'),
    redoCueEdit: () => travel('redo'),
  };
}

/** What the operator calls these cues, once the step is taken back. */
function nameCues([first, ...others]: readonly Cue[], { fields }: Step): string {
  if (!first || others.length > 0) return countText(others.length + 1, 'cue');
  const { number, name } = { ...first, ...fields.get(first) };
  return number || name;
}
