/** Runs so many tasks at a time, in the order in which they come, however each one ends. */
export function createQueue(atOnce = 1): <Result>(task: () => Promise<Result>) => Promise<Result> {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async (task) => {
    if (running === atOnce) await new Promise<void>((begin) => waiting.push(begin));
    else running += 1;
    try {
      return await task();
    } finally {
      // The next task takes over the place.
      const next = waiting.shift();
      if (next) next();
      else running -= 1;
    }
  };
}
