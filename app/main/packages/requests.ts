import { packageRequests } from '../../bridge/requests/shows';
import { notAvailableYet } from '../not-available-yet';

export const packageHandlers = notAvailableYet(packageRequests);
