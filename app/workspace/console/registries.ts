/*
 * Keeps actions, conditions and triggers in separate registries that share one implementation on
 * top of a `Map`. Each creator fills in its built-in entries and returns `register` and `list`
 * along with its own way to use an entry. Running an action or evaluating a condition turns a
 * thrown error into an answer, so callers need no `try` for that.
 */
import { errorText } from '../../morvane-core/error-text';

/** What can be looked up by an id, in the order in which it was registered. */
interface Registry<Definition> {
  /** One that has the id already is replaced. False without an id. */
  register(id: string, definition: Definition): boolean;
  list(): Entry<Definition>[];
}

type Entry<Definition> = Definition & { id: string; enabled: true };

interface Action {
  name?: string;
  phase?: string;
  run?(context: unknown): unknown;
}

interface Condition {
  name?: string;
  phase?: string;
  evaluate?(context: unknown): unknown;
}

interface Trigger {
  name?: string;
  phase?: string;
  mode?: string;
}

export interface ActionRegistry extends Registry<Action> {
  run(id: string, context?: unknown): unknown;
}

export interface ConditionRegistry extends Registry<Condition> {
  /** True when there is no such condition. */
  evaluate(id: string, context?: unknown): boolean;
}

export interface TriggerRegistry extends Registry<Trigger> {
  get(id: string): Entry<Trigger> | undefined;
}

const PHASE = '8A';

const triggers = {
  'app.ready': 'Application Ready',
  'cue.selected': 'Cue Selected',
  'cue.started': 'Cue Started',
  'cue.stopped': 'Cue Stopped',
  'cue.finished': 'Cue Finished',
  'group.started': 'Group Started',
  'group.finished': 'Group Finished',
  'sequence.updated': 'Sequence Updated',
  'settings.opened': 'Settings Opened',
  'project.saved': 'Project Saved',
  'project.opened': 'Project Opened',
};

function createRegistry<Definition extends object>() {
  const entries = new Map<string, Entry<Definition>>();
  return {
    entries,
    register(id: string, definition: Definition): boolean {
      if (!id) return false;
      // `id` and `enabled` come after the spread, so a definition can't override them. An id
      // registered again gets the new definition but keeps its old place in the list, as a `Map`
      // does.
      entries.set(id, { ...definition, id, enabled: true });
      return true;
    },
    // A new array each time, but the entries in it are the registry's own objects.
    list: () => [...entries.values()],
  };
}

export function createActionRegistry(): ActionRegistry {
  const { entries, register, list } = createRegistry<Action>();
  register('debug.log', {
    name: 'Debug Log',
    phase: PHASE,
    run(context) {
      console.log('[Morvane Logic Action]', context);
      return { ok: true };
    },
  });
  return {
    register,
    list,
    run(id, context) {
      const action = entries.get(id);
      // An entry without `run` is answered just like an unknown id.
      if (!action?.run) return { ok: false, reason: 'missing-action' };
      try {
        // Only null and undefined become `{ ok: true }`; a returned `false` is passed on as it is.
        // So is a promise, whose later rejection the `catch` here doesn't see.
        return action.run(context) ?? { ok: true };
      } catch (error) {
        return { ok: false, error: errorText(error) };
      }
    },
  };
}

export function createConditionRegistry(): ConditionRegistry {
  const { entries, register, list } = createRegistry<Condition>();
  register('always', { name: 'Always', phase: PHASE, evaluate: () => true });
  return {
    register,
    list,
    evaluate(id, context) {
      const condition = entries.get(id);
      // An entry registered without `evaluate` sets no demand either, so it also gives true.
      if (!condition?.evaluate) return true;
      try {
        return Boolean(condition.evaluate(context));
      } catch {
        return false;
      }
    },
  };
}

export function createTriggerRegistry(): TriggerRegistry {
  const { entries, register, list } = createRegistry<Trigger>();
  for (const [id, name] of Object.entries(triggers)) {
    // Triggers carry a description only: there is nothing in them to run, and `get` hands out the
    // entry itself.
    register(id, { name, phase: PHASE, mode: 'observer' });
  }
  return { register, list, get: (id) => entries.get(id) };
}
