import type { Endpoint } from '../sinks/output-devices';
import type { Outcome, StreamOrder } from '../worker/messages';
import type { Refusal } from './voices';

export type EngineName = 'wasapi' | 'asio';

/** The one stream. It belongs to the engine that opened it last; to the other it is closed. */
export interface Stream {
  /** An empty id is the default endpoint. */
  open(by: EngineName, endpointId: string): Refusal;
  start(by: EngineName): Refusal;
  stop(by: EngineName): void;
  close(by: EngineName): void;
  seenBy(engine: EngineName): StreamView;
  /** It has ended by itself. */
  lost(error: string): void;
}

export type StreamView =
  | { state: 'closed' }
  | { state: 'lost'; error: string }
  | { state: 'open' | 'running'; endpoint: Endpoint };

interface StreamNeeds {
  ask(order: StreamOrder): Outcome;
  /** The voices of the other engine have to go. */
  onTaken(): void;
}

export function createStream({ ask, onTaken }: StreamNeeds): Stream {
  let owner: EngineName = 'wasapi';
  let view: StreamView = { state: 'closed' };
  const isOpen = (engine: EngineName) => owner === engine && 'endpoint' in view;

  return {
    open(engine, endpointId) {
      if (engine !== owner) onTaken();
      owner = engine;
      const running = view.state === 'running';
      const outcome = ask({ stream: 'open', endpointId });
      if (outcome.ok && outcome.endpoint) {
        view = { state: running ? 'running' : 'open', endpoint: outcome.endpoint };
        return null;
      }
      const error = outcome.ok ? 'No audio output device found.' : outcome.error;
      view = { state: 'lost', error };
      return error;
    },

    start(engine) {
      if (!isOpen(engine) || !('endpoint' in view)) return 'The audio stream is not open.';
      const outcome = ask({ stream: 'start' });
      if (!outcome.ok) return outcome.error;
      view = { state: 'running', endpoint: view.endpoint };
      return null;
    },

    stop(engine) {
      if (!isOpen(engine) || !('endpoint' in view)) return;
      ask({ stream: 'stop' });
      view = { state: 'open', endpoint: view.endpoint };
    },

    close(engine) {
      if (owner !== engine) return;
      if ('endpoint' in view) ask({ stream: 'close' });
      view = { state: 'closed' };
    },

    seenBy: (engine) => (engine === owner ? view : { state: 'closed' }),

    lost(error) {
      if ('endpoint' in view) view = { state: 'lost', error };
    },
  };
}
