/** How operations complete what a page gave them. */

/** As text; `missing` when nothing is given. */
export const text = (given: unknown, missing = '') => String(given ?? missing);

/** As a number; `missing` also for 0 and for what is no number. */
export const number = (given: unknown, missing: number) => Number(given) || missing;

/** As a number, 0 included; `missing` for what is no finite number. */
export const finite = (given: unknown, missing: number) => {
  const value = given == null ? Number.NaN : Number(given);
  return Number.isFinite(value) ? value : missing;
};

export const numbers = (given: ArrayLike<number> | null | undefined) =>
  Array.from(given ?? [], Number);
