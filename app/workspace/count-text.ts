/** "1 cue", "2 cues". */
export function countText(count: number, thing: string): string {
  return `${count} ${thing}${count === 1 ? '' : 's'}`;
}

const MOST_NUMBERS = 10;

/** "7, 8, 9": the numbers of these cues. Of very many it counts the rest, so that a line stays one. */
export function numbersText(cues: readonly { readonly number: string }[]): string {
  const numbers = cues.slice(0, MOST_NUMBERS).map(({ number }) => number);
  const more = cues.length - numbers.length;
  return numbers.join(', ') + (more > 0 ? ` and ${more} more` : '');
}
