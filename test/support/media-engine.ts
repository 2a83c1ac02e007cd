import path from 'node:path';
import { lookAtFile } from '../../app/main/files/look-at';
import { createMediaEngine } from '../../app/morvane-native/media';

/** Media as the main process has them. */
export const startMedia = () =>
  createMediaEngine(
    path.resolve('build/app/morvane-native/media/native/build/Release'),
    'ffmpeg',
    lookAtFile,
  );
