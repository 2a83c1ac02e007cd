/** Data bytes behind a status byte; of channel messages by the upper half of it. */
const dataBytes: Record<number, number> = {
  128: 2, // note off
  144: 2, // note on
  160: 2, // key pressure
  176: 2, // control change
  192: 1, // program change
  208: 1, // channel pressure
  224: 2, // pitch bend
  241: 1, // time code quarter frame
  242: 2, // song position
  243: 1, // song select
  246: 0, // tune request
};

/** Whether the bytes are exactly one message. */
export function isCompleteMessage([status = 0, ...data]: readonly number[]): boolean {
  const isSystemExclusive = status === 0xf0;
  if (isSystemExclusive && data.pop() !== 0xf7) return false;
  if (data.some((byte) => byte > 127)) return false;
  if (isSystemExclusive) return true;
  const isRealTime = status >= 0xf8;
  const length = isRealTime ? 0 : dataBytes[status < 0xf0 ? status & 0xf0 : status];
  return data.length === length;
}
