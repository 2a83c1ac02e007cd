import type { MessagePort } from 'node:worker_threads';
import type { Port } from '../ports/port-names';
import type { MtcOrder } from '../timecode/mtc-sender';

export interface ThreadStart {
  orders: MessagePort;
  /** Counts the orders, and wakes the thread. */
  bell: Int32Array;
}

export type Order =
  | { open: Port; answered: Int32Array; answer: MessagePort }
  | { close: string }
  | { send: readonly number[]; to: string }
  | { follow: MtcOrder }
  | { stop: number };

/** Why a port couldn't be opened; null when it is open. */
export type Outcome = string | null;

export type Report =
  /** Went out through the loopback port, at this `threadTime`. */
  { loopback: readonly number[]; at: number } | { lost: string; error: string };
