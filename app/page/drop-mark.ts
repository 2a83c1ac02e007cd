/** Shows at a row where something will be dropped, at one place at a time. */
export function createDropMark(): (
  at: { row: Element; place: 'before' | 'after' | 'inside' } | null,
) => void {
  let marked: { row: Element; mark: string } | null = null;
  return (at) => {
    const mark = `drop-${at?.place}`;
    if (marked?.row === at?.row && marked?.mark === mark) return;
    marked?.row.classList.remove(marked.mark);
    at?.row.classList.add(mark);
    marked = at && { row: at.row, mark };
  };
}
