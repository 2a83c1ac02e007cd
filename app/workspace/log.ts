import type { Needs } from './services';

/** Writes one line for the operator, with the time, into the log panel. Never throws. */
export type Log = (message: string) => void;

export function createLog({ clock }: Needs<'clock'>): Log {
  return (message) => console.log(`[${clock.date().toLocaleTimeString()}] ${message}`);
}
