import { type Cue, type CueSelection, selectOnly } from '../../show-model';

/** What clicks and keys select. Ranges go over the rows that can be seen. */

type Rows = readonly Cue[];

/**
 * The selection after a click on a row: Shift extends it to there, Ctrl adds or removes the row.
 */
export function clickRow(
  selection: CueSelection,
  cue: Cue,
  rows: Rows,
  keys: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean },
): CueSelection {
  if (keys.shiftKey) return extend(selection, cue, rows);
  if (keys.ctrlKey || keys.metaKey) return toggle(selection, cue);
  return selectOnly(cue);
}

/** Every row; the current cue and the anchor stay when they can be seen. */
export function selectAll({ current, anchor }: CueSelection, rows: Rows): CueSelection {
  const first = ifSeen(current, rows) ?? rows[0];
  return first
    ? { current: first, cues: rows, anchor: ifSeen(anchor, rows) ?? first }
    : selectOnly(null);
}

/**
 * The row that lies `offset` rows from the current one, or the list's last one in that direction.
 * Without a current row, it is counted from the edge of the list.
 */
export function rowByOffset(current: Cue | null, rows: Rows, offset: number): Cue | undefined {
  const row = current ? rows.indexOf(current) : -1;
  const from = row < 0 && offset < 0 ? rows.length : row;
  return rows[Math.min(Math.max(from + offset, 0), rows.length - 1)];
}

function extend({ current, anchor }: CueSelection, cue: Cue, rows: Rows): CueSelection {
  const start = ifSeen(anchor, rows) ?? ifSeen(current, rows) ?? cue;
  const ends = [rows.indexOf(start), rows.indexOf(cue)];
  const cues = rows.slice(Math.min(...ends), Math.max(...ends) + 1);
  return { current: cue, cues, anchor: start };
}

function toggle({ current, cues }: CueSelection, cue: Cue): CueSelection {
  const others = cues.filter((one) => one !== cue);
  if (others.length === cues.length) return { current: cue, cues: [...cues, cue], anchor: cue };
  const next = current === cue ? (others.at(-1) ?? null) : current;
  return { current: next, cues: others, anchor: cue };
}

function ifSeen(cue: Cue | null, rows: Rows): Cue | null {
  return cue && rows.includes(cue) ? cue : null;
}
