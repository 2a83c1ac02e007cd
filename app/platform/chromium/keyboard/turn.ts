/** Which window has the keyboard. `nobody`: the desktop or a panel has it, or the system doesn't tell. */
export type Holder = 'operator' | 'program' | 'film' | 'nobody';

/**
 * Whose keys they are. A film has the keyboard for somebody else: for the program in which somebody
 * wrote when the film came, until one of our windows is chosen; else for the operator. On its way from
 * one window to the next, nobody has it.
 */
export function whoTypes(holder: Holder, isProgramCovered: boolean): 'operator' | 'program' {
  if (holder === 'operator' || holder === 'program') return holder;
  return isProgramCovered ? 'program' : 'operator';
}

/** How things stand once a film has come or gone, or has passed on a key. */
export interface Situation {
  readonly typist: 'operator' | 'program';
  /** A film is in front of the window of whoever types. */
  readonly isCovered: boolean;
  /** That window waits for an answer. */
  readonly isAsking: boolean;
  /** Another window of the operator does, and has come in front of a film for that. */
  readonly isOtherAsking: boolean;
  /** Keys are meant for a native dialog. */
  readonly isDialogOpen: boolean;
}

/**
 * Who gets the keyboard. `film`: the one in front, which passes the operator's keys on. `nobody`: what
 * is in front has it, and its keys do nothing. `as-it-is`: no window comes forward.
 */
export type Turn = 'typist' | 'film' | 'question' | 'nobody' | 'as-it-is';

export function whoseTurn(now: Situation): Turn {
  if (now.typist === 'program') return now.isCovered ? 'nobody' : 'typist';
  // In front, the window could cover the dialog.
  if (now.isDialogOpen) return 'as-it-is';
  if (now.isAsking) return 'typist';
  if (now.isOtherAsking) return 'question';
  return now.isCovered ? 'film' : 'typist';
}
