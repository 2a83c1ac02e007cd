/**
 * How many rows form a block. The browser draws a block as a whole, or not at all while none of it
 * can be seen.
 */
const BLOCK = 25;

/**
 * Gives the body these rows in this order. It moves as few of them as possible, and never the one
 * with the focus, which would lose it.
 */
export function arrangeRows(body: HTMLElement, rows: readonly HTMLElement[]): void {
  const wanted = new Set<Element>(rows);
  const before = new Map<Element, number>();
  for (const row of [...body.children].flatMap((block) => [...block.children])) {
    if (wanted.has(row)) before.set(row, before.size);
    else row.remove();
  }
  const places = rows.map((row) => before.get(row));
  const focused = rows.findIndex((row) => row.contains(document.activeElement));
  const staying = getStayingRows(places, focused);

  let next: HTMLElement | null = null;
  for (let at = rows.length - 1; at >= 0; at -= 1) {
    const row = rows[at] as HTMLElement;
    if (!staying.has(at)) putBefore(body, row, next);
    next = row;
  }
  for (const block of [...body.children] as HTMLElement[]) {
    if (block.childElementCount === 0) block.remove();
    else block.style.setProperty('--rows', String(block.childElementCount));
  }
}

function putBefore(body: HTMLElement, row: HTMLElement, next: HTMLElement | null): void {
  const block = next ? next.parentElement : body.lastElementChild;
  const isAtEdge = !next || next === block?.firstElementChild;
  if (block && (!isAtEdge || block.childElementCount < BLOCK)) {
    block.insertBefore(row, next);
    return;
  }
  const other = document.createElement('div');
  other.className = 'cue-block';
  other.append(row);
  body.insertBefore(other, next && block);
}

/**
 * Which rows can stay while the others go to their places around them. `places` says for each row
 * where it stood, or undefined for a new one; `fixed` is one that has to stay, or -1.
 */
export function getStayingRows(
  places: readonly (number | undefined)[],
  fixed: number,
): ReadonlySet<number> {
  const fixedPlace = places[fixed];
  const isBeside = (place: number, at: number) =>
    fixedPlace === undefined || Math.sign(place - fixedPlace) === Math.sign(at - fixed);

  // When the operator has dragged some rows down, the fewest rows move if those below them stay;
  // when up, if those above them stay.
  const fromTop = new Set<number>();
  const fromBottom = new Set<number>();
  let highest = Number.NEGATIVE_INFINITY;
  for (const [at, place] of places.entries()) {
    if (place === undefined || place < highest || !isBeside(place, at)) continue;
    highest = place;
    fromTop.add(at);
  }
  let lowest = Number.POSITIVE_INFINITY;
  for (let at = places.length - 1; at >= 0; at -= 1) {
    const place = places[at];
    if (place === undefined || place > lowest || !isBeside(place, at)) continue;
    lowest = place;
    fromBottom.add(at);
  }
  return fromTop.size > fromBottom.size ? fromTop : fromBottom;
}
