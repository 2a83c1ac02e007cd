import type { Clock } from '../../morvane-core/clock';

/** The page's one wire also carries Stop, which may not wait behind a flood of messages. */
const MOST_A_SECOND = 2000;
/** A larger message counts as several. */
const MESSAGE_BYTES = 512;
/** Messages that arrived while this process was busy are read all at once, and are no flood. */
const SAVED_UP_SECONDS = 3;
const REPORT_MS = 10_000;

/**
 * Returns a function that tells whether one more message of a sender may pass. It names those that
 * send too many.
 */
export function createFloodLimit(
  clock: Pick<Clock, 'now'>,
  warn: (text: string) => void,
): (sender: string, bytes: number) => boolean {
  const senders = new Map<string, { left: number; at: number }>();
  const dropped = new Map<string, number>();
  let reportedAt = Number.NEGATIVE_INFINITY;

  function report(now: number): void {
    const counts = [...dropped].map(([sender, count]) => `${count} from ${sender}`);
    if (counts.length > 0) warn(`Too many OSC messages: dropped ${counts.join(', ')}`);
    dropped.clear();
    // Whoever has been quiet begins anew.
    for (const [sender, { at }] of senders) {
      if (now - at > SAVED_UP_SECONDS * 1000) senders.delete(sender);
    }
    reportedAt = now;
  }

  return (sender, bytes) => {
    const now = clock.now();
    if (now - reportedAt >= REPORT_MS) report(now);
    const most = MOST_A_SECOND * SAVED_UP_SECONDS;
    const { left, at } = senders.get(sender) ?? { left: most, at: now };
    const saved = Math.min(most, left + ((now - at) / 1000) * MOST_A_SECOND);
    const price = Math.max(1, bytes / MESSAGE_BYTES);
    const mayPass = saved >= price;
    senders.set(sender, { left: mayPass ? saved - price : saved, at: now });
    if (!mayPass) dropped.set(sender, (dropped.get(sender) ?? 0) + 1);
    return mayPass;
  };
}
