import { languageRequests } from '../bridge/requests/settings';
import { notAvailableYet } from './not-available-yet';

export const localeHandlers = notAvailableYet(languageRequests);
