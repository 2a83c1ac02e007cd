import { errorText } from '../../../morvane-core/error-text';

/** Something that happened in the workspace, as it is recorded. */
export interface LogicEvent {
  /** Like "cue.started". */
  type: string;
  payload: unknown;
  /** ISO time. */
  timestamp: string;
}

type Handler = (event: LogicEvent) => void;

/** Records what happens in the workspace and tells those who listen. It changes nothing itself. */
export interface MorvaneLogic {
  readonly version: string;
  /** Records and tells an event, unless the engine is off or the name is empty. */
  emit(type: string, payload?: unknown): LogicEvent | undefined;
  /** Calls with each event of this name, or with all for "*". Returns the end of it. */
  on(type: string, handler: Handler): () => void;
  /** The last events, the oldest first. */
  getEvents(): LogicEvent[];
  /** Whether each event is written to the console. */
  setDebug(on: boolean): void;
  setEnabled(on: boolean): void;
  isEnabled(): boolean;
}

const VERSION = '8A-observer';
const LONGEST_HISTORY = 300;
const LONGEST_LIST = 20;

/**
 * `write` is the console, where each event stands while `debug` is on: as texts, since the browser
 * keeps records that are written there.
 */
export function createMorvaneLogic(
  date: () => Date,
  write: (...texts: string[]) => void,
): MorvaneLogic {
  const history: LogicEvent[] = [];
  const handlers = new Map<string, Handler[]>();
  let enabled = true;
  let debug = true;

  function tell(handler: Handler, event: LogicEvent): void {
    try {
      handler(event);
    } catch (error) {
      console.warn('[Morvane Logic] handler failed', errorText(error));
    }
  }

  const logic: MorvaneLogic = {
    version: VERSION,
    emit(type, payload) {
      if (!enabled || !type) return undefined;
      const event = { type, payload: reduced(payload), timestamp: date().toISOString() };
      history.push(event);
      if (history.length > LONGEST_HISTORY) history.shift();
      for (const name of [type, '*']) {
        for (const handler of [...(handlers.get(name) ?? [])]) tell(handler, event);
      }
      if (debug) write('[Morvane Logic]', type, JSON.stringify(event.payload));
      return event;
    },
    on(type, handler) {
      if (!type || typeof handler !== 'function') return () => {};
      handlers.set(type, [...(handlers.get(type) ?? []), handler]);
      return () => {
        const others = handlers.get(type)?.filter((one) => one !== handler);
        handlers.set(type, others ?? []);
      };
    },
    getEvents: () => [...history],
    setDebug(on) {
      debug = Boolean(on);
    },
    setEnabled(on) {
      enabled = Boolean(on);
    },
    isEnabled: () => enabled,
  };
  logic.emit('logic.ready', { version: VERSION, mode: 'observer' });
  return logic;
}

/** What is kept stays small, whatever a caller hands over. */
function reduced(payload: unknown): unknown {
  if (payload === null || payload === undefined) return {};
  if (typeof payload !== 'object' || Array.isArray(payload)) return payload;
  const fields = Object.entries(payload).filter(([, value]) => typeof value !== 'function');
  return Object.fromEntries(fields.map(([name, value]) => [name, reducedField(value)]));
}

function reducedField(value: unknown): unknown {
  if (Array.isArray(value)) return value.slice(0, LONGEST_LIST);
  if (typeof value !== 'object' || value === null) return value;
  const { number, name, type, id, cueIndex } = value as Record<string, unknown>;
  return { number, name, type, id, cueIndex };
}
