/** A film on an output, or one that was there. */
export interface Film {
  readonly id: string;
  /** The number of the GO, or other start, that has led to the film, and maybe to others. */
  readonly start: number;
  /** The film has some rectangular zones for itself, and leaves the others to other films. */
  readonly isPartial: boolean;
  readonly state: FilmState;
}

type FilmState =
  /** The film loads, or is ready before its cue begins. */
  | 'waits'
  | 'seen'
  /** The cue has ended, and the film's last frame stays until the next film is seen. */
  | 'over'
  /** Another film has replaced it, and its cue plays on. */
  | 'replaced'
  /** The film has left the output, but the next one of its start is to be as old as it was. */
  | 'gone';

/**
 * All films of an output, the oldest first. A younger one covers those before it, or lies above them.
 * A film that comes by itself behind a younger one of another start is as old as the last one of its
 * own start.
 */
export type Films = readonly Film[];

/** Adds a film, which has to load first. */
export function addFilm(films: Films, added: Omit<Film, 'state'>): Films {
  const film: Film = { ...added, state: 'waits' };
  const at = films.findLastIndex(({ start }) => start === film.start);
  const last = films[at];
  // A film in zones beside those of the last one has replaced nothing, and keeps only its own.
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

/** Without the films that are gone, unless the next one of their start has to be as old. */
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
