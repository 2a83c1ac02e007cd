import { settingsRequests } from '../../bridge/requests/settings';
import { notAvailableYet } from '../not-available-yet';

export const settingsHandlers = notAvailableYet(settingsRequests);
