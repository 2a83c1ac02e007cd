import type { Handlers } from '../../bridge/operations';
import { mediaRequests, preparationRequests } from '../../bridge/requests/media';
import { notAvailableYet } from '../not-available-yet';

const PREPARATION_MISSING = 'Tavolen Native Audio Preparation Manager is unavailable.';

export const mediaHandlers = {
  ...notAvailableYet(mediaRequests),
  ...notAvailableYet(preparationRequests, PREPARATION_MISSING),
  'morvane-media:shutdown-preparation': () => ({ ok: true, skipped: true }),
} satisfies Partial<Handlers>;
