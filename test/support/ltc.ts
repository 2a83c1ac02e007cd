/** Reads the time of each whole frame of linear timecode, from the lengths of its half waves. */
export function readLtc(samples: ArrayLike<number>): string[] {
  const edges: number[] = [];
  for (let i = 1; i < samples.length; i += 1) {
    if ((samples[i] ?? 0) < 0 !== (samples[i - 1] ?? 0) < 0) edges.push(i);
  }
  const isShort = (wave: number) => (edges[wave] ?? 0) - (edges[wave - 1] ?? 0) < 16;
  let bits = '';
  for (let i = 1; i < edges.length; i += 1) {
    // A single short one is the second half of a bit whose first is missing.
    if (isShort(i) && !isShort(i + 1)) continue;
    bits += isShort(i) ? '1' : '0';
    if (isShort(i)) i += 1;
  }
  return [...bits.matchAll(/([01]{64})0011111111111101/g)].map(([, frame = '']) => {
    const number = (from: number, length: number) =>
      Number.parseInt([...frame.slice(from, from + length)].reverse().join(''), 2);
    const digits = [56, 48, 40, 32, 24, 16, 8, 0].map((from) =>
      number(from, from % 16 === 0 ? 4 : from === 56 || from === 8 ? 2 : 3),
    );
    return digits.join('').replace(/(..)(?=.)/g, '$1:');
  });
}
