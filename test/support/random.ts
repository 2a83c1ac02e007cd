/** Numbers from 0 to 1 that are the same in each run with this seed. */
export function createRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

/** Picks the same entries in each run. */
export function randomFrom(seed: number) {
  const random = createRandom(seed);
  return <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
}
