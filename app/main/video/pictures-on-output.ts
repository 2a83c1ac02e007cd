/** The pictures that are on an output or on their way there, and which of them come in front. */
export interface PicturesOnOutput {
  readonly all: readonly Picture[];
  /** The latest start that has led to a picture that was seen here. */
  readonly latest: number;
}

interface Picture {
  readonly id: string;
  /** The number of the GO, or other start, that has led to it, and maybe to others. */
  readonly start: number;
  /** Whether there is something to see: a Video cue may play a song, or have no zone that is shown. */
  readonly isVisible: boolean;
  readonly isReady: boolean;
}

export const noPictures: PicturesOnOutput = { all: [], latest: 0 };

export function addPicture(
  pictures: PicturesOnOutput,
  added: Omit<Picture, 'isReady'>,
): PicturesOnOutput {
  const others = without(pictures, added.id);
  return { ...others, all: [...others.all, { ...added, isReady: false }] };
}

export function without({ all, latest }: PicturesOnOutput, id: string): PicturesOnOutput {
  return { all: all.filter((picture) => picture.id !== id), latest };
}

/** A picture has loaded, and is about to be seen. Answers whether it is the first one of its start. */
export function readyPicture(
  { all, latest }: PicturesOnOutput,
  id: string,
  hasPicture: boolean,
): { pictures: PicturesOnOutput; isFirst: boolean } {
  const changed = all.map((picture) =>
    picture.id === id
      ? { ...picture, isReady: true, isVisible: picture.isVisible && hasPicture }
      : picture,
  );
  const start = changed.find((picture) => picture.id === id && picture.isVisible)?.start ?? 0;
  return {
    pictures: { all: changed, latest: Math.max(latest, start) },
    isFirst: start > latest,
  };
}

/**
 * The start `by` has called for cues that run already, and that these starts have led to. Answers
 * whether one of their pictures is seen here, so that it is the first one of that start.
 */
export function callAgain(
  { all, latest }: PicturesOnOutput,
  { starts, by }: { starts: readonly number[]; by: number },
): { pictures: PicturesOnOutput; isFirst: boolean } {
  const isCalled = ({ start }: Picture) => starts.includes(start);
  const isFirst = all.some((one) => isCalled(one) && one.isReady && one.isVisible);
  return {
    pictures: {
      all: all.map((picture) => (isCalled(picture) ? { ...picture, start: by } : picture)),
      latest: isFirst ? Math.max(latest, by) : latest,
    },
    isFirst,
  };
}
