import type { Clock } from '../../morvane-core/clock';

/** The page's one wire also carries Stop, which may not wait behind a flood of messages. */
const MOST_A_SECOND = 2000;
const MOST_BYTES_A_SECOND = 2 ** 20;
const REPORT_MS = 10_000;

/** Returns whether one more message of this sender may pass, and names those that send too many. */
export function createFloodLimit(
  clock: Pick<Clock, 'now'>,
  warn: (text: string) => void,
): (sender: string, bytes: number) => boolean {
  const passed = new Map<string, { messages: number; bytes: number }>();
  const dropped = new Map<string, number>();
  let second = 0;
  let reportedAt = Number.NEGATIVE_INFINITY;

  function report(now: number): void {
    if (dropped.size === 0 || now - reportedAt < REPORT_MS) return;
    const senders = [...dropped].map(([sender, count]) => `${count} from ${sender}`);
    warn(`Too many OSC messages: dropped ${senders.join(', ')}`);
    dropped.clear();
    reportedAt = now;
  }

  return (sender, bytes) => {
    const now = clock.now();
    if (Math.floor(now / 1000) !== second) {
      second = Math.floor(now / 1000);
      passed.clear();
      report(now);
    }
    const soFar = passed.get(sender) ?? { messages: 0, bytes: 0 };
    passed.set(sender, soFar);
    soFar.messages += 1;
    soFar.bytes += bytes;
    if (soFar.messages <= MOST_A_SECOND && soFar.bytes <= MOST_BYTES_A_SECOND) return true;
    dropped.set(sender, (dropped.get(sender) ?? 0) + 1);
    return false;
  };
}
