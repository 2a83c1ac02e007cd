import { projectRequests } from '../../bridge/requests/shows';
import { notAvailableYet } from '../not-available-yet';

export const showHandlers = notAvailableYet(projectRequests);
