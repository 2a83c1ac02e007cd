import type { AboutInfo } from '../bridge/requests/diagnostics';
import { APP_VERSION } from './app-version';

/** What the program says of itself. */
export const ABOUT: Readonly<AboutInfo> = {
  version: `Tavolen v${APP_VERSION}`,
  application: 'Audio, Video & Show Control Software',
  engine: 'Tavolen Engine v1',
};
