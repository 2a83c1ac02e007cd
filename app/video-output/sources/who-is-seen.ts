/** A film on an output, or one that was there. */
export interface Film {
  readonly id: string;
  /** Of the GO, or whatever else, that has led to it. Other films that came of that share it. */
  readonly start: number;
  /** It has some rectangular zones for itself, and leaves the others to films of other cues. */
  readonly isPartial: boolean;
  readonly state: FilmState;
}

type FilmState =
  /** It loads, or is ready before its cue begins. */
  | 'waits'
  | 'seen'
  /** Its cue has ended, and its last picture stays for the film that follows. */
  | 'over'
  /** Another film has replaced it, and its cue plays on. */
  | 'replaced'
  /** It has left the output, but a younger film hasn't: that keeps its place from those to come. */
  | 'gone';

/**
 * All films of an output, the oldest first. A younger one covers those before it, or lies above them.
 * What comes by itself behind a younger film of another start is as old as the last one of its own.
 */
export type Films = readonly Film[];

/** Adds a film, which has to load first. */
export function addFilm(films: Films, added: Omit<Film, 'state'>): Films {
  const film: Film = { ...added, state: 'waits' };
  const at = films.findLastIndex(({ start }) => start === film.start);
  const last = films[at];
  // One that has its zones beside those of the last film has replaced nothing, and keeps these alone.
  const isOlder =
    last !== undefined &&
    films
      .slice(at + 1)
      .some((other) => isThere(other) && (film.isPartial || !areBeside(other, last)));
  return films.toSpliced(isOlder ? at + 1 : films.length, 0, film);
}

/**
 * A film has something to show by now: it replaces the older ones, or a younger one that is seen
 * replaces it.
 */
export function showFilm(
  films: Films,
  id: string,
): { films: Films; by: string; replaced: readonly string[] } {
  const at = films.findIndex((film) => film.id === id);
  const film = films[at];
  if (!film) return { films, by: id, replaced: [] };
  const younger = films
    .slice(at + 1)
    .findLast((other) => other.state === 'seen' && !areBeside(other, film));
  const older = films
    .slice(0, at)
    .filter((other) => isThere(other) && (other.state === 'over' || !areBeside(other, film)));
  const lost = younger ? [film] : older;
  const changed = films.map((other): Film => {
    if (lost.includes(other)) {
      return { ...other, state: other.state === 'over' ? 'gone' : 'replaced' };
    }
    return other === film ? { ...film, state: 'seen' } : other;
  });
  return { films: forget(changed), by: (younger ?? film).id, replaced: lost.map(({ id }) => id) };
}

/** Notes that the cue of a film has ended: `over` while its last picture stays. */
export function changeFilm(films: Films, id: string, state: 'over' | 'gone'): Films {
  return forget(films.map((film) => (film.id === id ? { ...film, state } : film)));
}

/** Without those that are gone, unless the next one of their start has to be as old as they were. */
function forget(films: Films): Films {
  return films.filter((film, at) => {
    const younger = films.slice(at + 1);
    const hasSuccessor = younger.some(({ start }) => start === film.start);
    return film.state !== 'gone' || (younger.some(isThere) && !hasSuccessor);
  });
}

function isThere({ state }: Film): boolean {
  return state === 'waits' || state === 'seen' || state === 'over';
}

function areBeside(one: Film, other: Film): boolean {
  return one.isPartial && other.isPartial;
}
