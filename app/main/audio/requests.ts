import { asioRequests } from '../../bridge/requests/asio';
import { audioAuthorityRequests } from '../../bridge/requests/audio-authority';
import { ltcRequests } from '../../bridge/requests/ltc';
import { audioDeviceRequests, wasapiRequests } from '../../bridge/requests/wasapi';
import { notAvailableYet } from '../not-available-yet';

export const audioHandlers = {
  ...notAvailableYet(asioRequests, 'The ASIO engine is unavailable.'),
  ...notAvailableYet(audioDeviceRequests, 'The native audio module is unavailable.'),
  ...notAvailableYet(wasapiRequests, 'The native audio module is unavailable.'),
  ...notAvailableYet(ltcRequests, 'Native LTC output unavailable.'),
  ...notAvailableYet(audioAuthorityRequests),
};
