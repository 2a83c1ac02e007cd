import type { VideoBridge } from '../bridge/video-bridge';

declare global {
  /** A video output's way to the main process, there before the page's first script. */
  const morvaneVideoIPC: VideoBridge;
}
