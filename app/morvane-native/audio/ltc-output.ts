/*
 * Wraps a native module's timecode operations so that a caller gets a state back even when the
 * module or one operation is missing or throws. A table gives each operation a word for its error
 * text and a reader for its loosely typed arguments. The factory pairs the entries with the
 * module's functions by name.
 */
import { number } from '../../bridge/arguments';
import type { TimecodeState } from '../../bridge/requests/midi';
import { errorText } from '../../morvane-core/error-text';
import type { LtcOperations } from './native/modules/ltc-operations';

/** Timecode as sound on an output of one engine. Whatever happens, each operation answers. */
export type LtcOutput = { [Name in keyof LtcOperations]: (...sent: unknown[]) => TimecodeState };

const operations: { [Name in keyof LtcOperations]: { what: string; read: Read<Name> } } = {
  startLtcOutput: { what: 'output', read: (request) => [request ?? {}] },
  pauseLtcOutput: { what: 'pause', read: (session) => [number(session, 0)] },
  resumeLtcOutput: { what: 'resume', read: (session) => [number(session, 0)] },
  seekLtcOutput: {
    what: 'seek',
    read: (session, frame) => [number(session, 0), number(frame, 0)],
  },
  stopLtcOutput: { what: 'stop', read: (session) => [number(session, 0)] },
  getLtcOutputState: { what: 'state', read: (session) => [number(session, 0)] },
};

type Read<Name extends keyof LtcOperations> = (
  ...sent: unknown[]
) => Parameters<LtcOperations[Name]>;

export function createLtcOutput(
  engine: 'ASIO' | 'WASAPI',
  module: Partial<LtcOperations> | null,
): LtcOutput {
  const calls = Object.entries(operations).map(([name, { what, read }]) => [
    name,
    (...sent: unknown[]): TimecodeState => {
      const unavailable = {
        ok: false,
        error: `Native ${engine} LTC ${what} unavailable.`,
      } as const;
      const operation = module?.[name as keyof LtcOperations] as
        | ((...args: unknown[]) => TimecodeState | undefined)
        | undefined;
      // The arguments are read inside the `try` too, so a reader that throws also ends as an error
      // answer.
      try {
        // Without the operation, `read` isn't run at all. An operation that returns undefined gets
        // the same answer, such as "Native ASIO LTC seek unavailable."
        return operation?.(...read(...sent)) ?? unavailable;
      } catch (error) {
        return { ok: false, error: errorText(error) };
      }
    },
  ]);
  return Object.fromEntries(calls);
}
