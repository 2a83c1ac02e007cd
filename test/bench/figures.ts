export interface Figure {
  name: string;
  /** Stands behind the number; a ratio has none. */
  unit?: string;
  atMost: number;
  /** 9 when missing. */
  runs?: number;
  /** Its first run counts, too. Else that only warms up. */
  warm?: true;
  /**
   * Answers the figure of one run. A ratio measures both sides in each run, so that a busy
   * machine slows both.
   */
  measure: () => number | Promise<number>;
}

/** Prints the median of several runs beside its limit. Beyond it the benchmark fails. */
export async function showFigure({ name, unit = '×', atMost, runs = 9, warm, measure }: Figure) {
  const results: number[] = [];
  if (!warm) await measure();
  for (let run = 0; run < runs; run++) results.push(await measure());
  const median = results.sort((a, b) => a - b)[Math.floor(runs / 2)] ?? Number.NaN;

  const isWithin = median <= atMost;
  if (!isWithin) process.exitCode = 1;
  const figure = `${median.toPrecision(3)} ${unit}`.padStart(14);
  console.log(
    `${name.padEnd(60)}${figure}   at most ${atMost} ${unit}${isWithin ? '' : '   MISSED'}`,
  );
}

/** How many milliseconds something takes. */
export async function timeOf(run: () => unknown): Promise<number> {
  const begin = performance.now();
  await run();
  return performance.now() - begin;
}
