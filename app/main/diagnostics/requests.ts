import { diagnosticsRequests, installationRequests } from '../../bridge/requests/diagnostics';
import { notAvailableYet } from '../not-available-yet';

export const diagnosticsHandlers = notAvailableYet({
  ...diagnosticsRequests,
  ...installationRequests,
});
