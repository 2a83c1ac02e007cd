/** Reads the text of a JSON file that somebody may have edited: some editors begin it with a mark. */
export function parseJson(text: string): unknown {
  return JSON.parse(text.replace(/^\uFEFF/, ''));
}
