import { appendFile, mkdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { text } from '../bridge/arguments';
import type { Handlers, ReplyOf } from '../bridge/operations';
import { errorText } from '../morvane-core/error-text';
import { createQueue } from '../morvane-core/queue';

const PHASE = '9B.1B-R2.3-D Persistent Watchdog Report Log';
const MAX_LINE_LENGTH = 24_000;
const MAX_FILE_BYTES = 8 * 1024 * 1024;

type Appended = ReplyOf<'writeWatchdogLog'>;

/** The diagnostic log: a file a day, a JSON line an entry, written while advanced logging is on. */
export interface WatchdogLog {
  /** Adds a line; its type is the fallback when the entry has none. Never throws. */
  appendWatchdogLogEntry(entry: unknown, fallbackType: string): Promise<Appended>;
  getWatchdogLogDir(): string;
  /** Resolves once the lines under way are written. */
  settled(): Promise<void>;
  handlers: Pick<
    Handlers,
    'writeWatchdogLog' | 'writeWatchdogSessionSummary' | 'getWatchdogLogLocation'
  >;
}

export function createWatchdogLog(needs: {
  userData: string;
  /** Whether the operator has switched the log on. */
  isOn(): Promise<boolean>;
  date: () => Date;
}): WatchdogLog {
  const dir = join(needs.userData, 'logs', 'watchdog');
  const queue = createQueue();

  const pathOf = (date: Date) => join(dir, `watchdog-${date.toISOString().slice(0, 10)}.jsonl`);

  async function write(entry: unknown, fallbackType: string): Promise<Appended> {
    try {
      if (!(await needs.isOn())) {
        return { ok: true, skipped: true, reason: 'logging-disabled' };
      }
      await mkdir(dir, { recursive: true });
      const now = needs.date();
      const line = lineOf(normalizeWatchdogLogEntry(entry, fallbackType, now));
      const path = pathOf(now);
      const size = await stat(path).then(
        (file) => file.size,
        () => 0,
      );
      if (size > MAX_FILE_BYTES) {
        return { ok: true, path, skipped: true, reason: 'watchdog-log-size-cap' };
      }
      await appendFile(path, `${line}\n`);
      return { ok: true, path };
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  }

  const append = (entry: unknown, fallbackType: string) => queue(() => write(entry, fallbackType));

  return {
    appendWatchdogLogEntry: append,
    getWatchdogLogDir: () => dir,
    settled: () => queue(async () => {}),
    handlers: {
      writeWatchdogLog: (_from, entry) => append(entry, 'watchdog-event'),
      writeWatchdogSessionSummary: (_from, summary) =>
        append({ ...summary, type: 'watchdog-session-summary' }, 'watchdog-session-summary'),
      getWatchdogLogLocation: () => ({ ok: true, dir, path: pathOf(needs.date()) }),
    },
  };
}

type LogEntry = Record<string, unknown> & {
  type: string;
  phase: string;
  at: string;
  process: 'main';
};

function normalizeWatchdogLogEntry(entry: unknown, fallbackType: string, now: Date): LogEntry {
  const fields: Record<string, unknown> =
    typeof entry === 'object' && entry !== null ? { ...entry } : { message: text(entry) };
  return {
    ...fields,
    type: text(fields.type) || fallbackType || 'watchdog-event',
    phase: text(fields.phase) || PHASE,
    at: text(fields.at) || now.toISOString(),
    process: 'main',
  };
}

function lineOf(entry: LogEntry): string {
  const line = JSON.stringify(entry);
  if (line.length <= MAX_LINE_LENGTH) return line;
  const { type, phase, at, process, reason, message } = entry;
  return JSON.stringify({
    type: type.slice(0, 200),
    phase: phase.slice(0, 200),
    at: at.slice(0, 200),
    process,
    truncated: true,
    reason: (text(reason) || text(message)).slice(0, 4000),
  });
}
