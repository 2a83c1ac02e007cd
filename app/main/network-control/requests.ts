import { networkRequests } from '../../bridge/requests/network';
import { notAvailableYet } from '../not-available-yet';

export const networkHandlers = notAvailableYet(networkRequests);
