import type { Handlers } from '../../bridge/operations';
import { videoRequests } from '../../bridge/requests/video';
import { notAvailableYet } from '../not-available-yet';

export const videoHandlers = {
  ...notAvailableYet(videoRequests),
  'video-output-status': () => {},
  'video-output-error': () => {},
  'video-output-ended': () => {},
} satisfies Partial<Handlers>;
