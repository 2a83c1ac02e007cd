/** A running cue's film, as far as it matters to who is seen on its output. */
export interface Film {
  readonly id: string;
  /** Null while there is nothing to see of it, so that it takes nobody's place. */
  readonly place: Place | null;
  /** The film that has taken its place on the output; '' while none has. */
  readonly replacedBy: string;
  /**
   * That has happened in a pause, by a GO in a pause, or to the film that this one has followed. So it is
   * seen again once its place is free.
   */
  readonly comesBack: boolean;
}

export interface Place {
  /** The system's id of the display; while it isn't connected, its name. */
  readonly display: string;
  /** The film leaves room for others beside it. */
  readonly isPartial: boolean;
}

/**
 * Which of the films that were replaced in a pause are seen again now: those that go on and that nothing
 * covers. Where several wait for one place, the last one has it first. `films` are all that run, the oldest
 * first.
 */
export function findUncovered<Running extends Film>(
  films: readonly Running[],
  goesOn: (film: Running) => boolean,
): Running[] {
  const inFront = films.filter(({ replacedBy }) => replacedBy === '');
  const waiting = films.filter((film) => film.replacedBy !== '' && film.comesBack && goesOn(film));
  const uncovered: Running[] = [];
  for (const film of waiting.toReversed()) {
    const isCovered = [...inFront, ...uncovered].some((other) => covers(other, film));
    if (!isCovered) uncovered.push(film);
  }
  return uncovered;
}

function covers({ id, place }: Film, other: Film): boolean {
  // The output knows best, and has said so.
  if (id === other.replacedBy) return true;
  if (!place || place.display !== other.place?.display) return false;
  return !place.isPartial || !other.place.isPartial;
}
