import type { MessagePort } from 'node:worker_threads';
import type { LtcSettings } from '../mixer/ltc-signal';
import type { Mixer } from '../mixer/mixer';
import type { Capture } from '../sinks/capture-switches';
import type { Endpoint } from '../sinks/output-devices';

/** The messages between the main thread and the mixer's worker. */

/** What is done to a voice. The rest of the mixer is the worker's own. */
type VoiceOperations = Pick<
  Mixer,
  'load' | 'append' | 'start' | 'pause' | 'setPasses' | 'setLevels' | 'setEq' | 'watch' | 'remove'
>;

export type MixerCall = {
  [Name in keyof VoiceOperations]: VoiceOperations[Name] extends (...args: infer Args) => void
    ? [Name, ...Args]
    : never;
}[keyof VoiceOperations];

/** Whoever gives one of these waits for its outcome. */
export type StreamQuestion =
  /**
   * An empty id is the default endpoint. `before` is the endpoint as it was: when it has gone, the
   * stream awaits it.
   */
  | { stream: 'open'; endpointId: string; before?: Endpoint }
  | { stream: 'start' }
  /** Opens the default endpoint when no stream is open. */
  | { stream: 'start-ltc'; session: number; settings: LtcSettings };

export type StreamOrder =
  StreamQuestion | { stream: 'stop' } | { stream: 'close'; atOnce?: boolean };

export type LtcOrder =
  | { ltc: 'pause'; session: number }
  | { ltc: 'resume'; session: number }
  | { ltc: 'seek'; session: number; frame: number; number: number }
  | { ltc: 'stop'; session: number };

export type Order =
  /** All carried out on one frame. */
  | { mixer: readonly MixerCall[] }
  | LtcOrder
  | StreamOrder
  | (StreamQuestion & { number: number })
  | { page: 'gone' };

/**
 * `endpoint` is the one that is open afterwards. `unheard` says why nobody hears it yet. An
 * endpoint is missing when the mixer hasn't answered in time: then it may still do what it was
 * asked for.
 */
export type Outcome =
  | { ok: true; endpoint: Endpoint; unheard: string | null }
  | { ok: false; error: string; endpoint?: Endpoint | null };

export type Report =
  | { answer: number; outcome: Outcome }
  | { endpoints: readonly Endpoint[] }
  /** There may be none; but before this, an empty list says nothing. */
  | { devicesKnown: true }
  /** The device of the stream has gone, or this one plays in its place. */
  | { lost: string }
  | { restored: Endpoint }
  | { serverBack: true }
  /** A sound page is needed, which connects with this. */
  | { openPage: { address: string; protocols: string[] } }
  /** The sound page has lost its connection. It may live on, but only a new one can play. */
  | { pageLost: true };

/** What the worker gets at its start. */
export interface WorkerStart {
  capture: Capture | null;
  throughPage: boolean;
  /** What `viewStreamState` reads. */
  memory: SharedArrayBuffer;
  port: MessagePort;
}
