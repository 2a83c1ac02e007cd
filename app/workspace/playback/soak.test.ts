import { test } from 'node:test';
import { soak } from '../../../test/support/soak';

/** A failure comes again with `SOAK_SEED` set to what was printed. */
const seed = Number(process.env.SOAK_SEED) || Date.now() % 1_000_000;

test(`a long show stays in order, whatever the operator does (seed ${seed})`, () => soak(seed));
