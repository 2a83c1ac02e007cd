import path from 'node:path';
import { joinHandlers } from '../../bridge/handlers';
import type { PageLoad } from '../../bridge/operations';
import { mediaRequests } from '../../bridge/requests/media';
import { loadNativeMedia } from '../../morvane-native/media';
import { notAvailableYet } from '../not-available-yet';
import { findMediaProgram } from './media-programs';
import { createPreparationRequests } from './preparation-requests';

export interface MediaNeeds {
  appFolder: string;
}

/** What the main process does with media files, for pages and for the sound devices. */
export function createMedia({ appFolder }: MediaNeeds) {
  const native = loadNativeMedia(
    path.join(appFolder, 'morvane-native/media'),
    findMediaProgram('ffmpeg', appFolder),
  );
  const preparation = createPreparationRequests(native);
  return {
    handlers: joinHandlers(notAvailableYet(mediaRequests), preparation.handlers),
    pageGone(page: PageLoad): void {
      preparation.pageGone(page);
    },
    leasedPcm: native.leasedPcm,
  };
}
