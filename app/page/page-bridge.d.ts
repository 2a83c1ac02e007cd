import type { PageBridge as Bridge } from '../bridge/page-bridge';

declare global {
  /** The page's way to the main process, there before the page's first script. */
  const PageBridge: Bridge;
  type PageBridge = Bridge;
  /** Whether the page also offers what isn't ready for a show yet. Only tests set it. */
  var tavolenPreRelease: true | undefined;
}
