/*
 * Answers MIDI and MTC requests where there is no native module: opening and sending are
 * unavailable, while closing and stopping succeed as skipped, since nothing was open.
 */
import type { Handlers } from '../../bridge/operations';
import { midiRequests, mtcRequests } from '../../bridge/requests/midi';
import { notAvailableYet } from '../not-available-yet';

const nothingToClose = () => ({ ok: true, skipped: true }) as const;

/**
 * The closing entries must follow the spreads, as a later key replaces an equal earlier one.
 */
export const midiHandlers = {
  ...notAvailableYet(midiRequests, 'Native MIDI module is unavailable.'),
  ...notAvailableYet(mtcRequests, 'Native MTC output is unavailable.'),
  'midi:close-input': nothingToClose,
  'midi:close-all-inputs': nothingToClose,
  'midi:close-output': nothingToClose,
  'midi:close-all-outputs': nothingToClose,
  'midi:stop-mtc-output': nothingToClose,
} satisfies Partial<Handlers>;
