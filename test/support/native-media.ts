import path from 'node:path';
import { lookAtFile } from '../../app/main/files/look-at';
import { loadNativeMedia } from '../../app/morvane-native/media';

/** The media module as the main process has it. `folder` is that of its built wrapper. */
export const loadMedia = (folder = path.resolve('build/app/morvane-native/media')) =>
  loadNativeMedia(folder, 'ffmpeg', lookAtFile);
