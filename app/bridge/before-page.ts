/**
 * Gives a page its `PageBridge`, or that of a video output its `morvaneVideoIPC`, before the page's
 * first script runs. The main process wraps this file's bundle into a function that knows the two
 * names below, so that nothing else in the page ever sees them.
 */
import type { PageKind } from './operations';
import { createPageBridge, type PageDesktop } from './page-bridge';
import { connectWire } from './page-wire';
import { createVideoBridge } from './video-bridge';

declare const desktop: PageDesktop & { onText(listener: (text: string) => void): void };
interface Way {
  address: string;
  protocols: string[];
}
declare const admission: Way & { kind: PageKind };

const connect = ({ address, protocols }: Way) => new WebSocket(address, protocols);
const wire = connectWire(() => connect(admission));
desktop.onText((text) => wire.goOnOver(() => connect(JSON.parse(text))));
if (admission.kind === 'output') {
  Object.defineProperty(globalThis, 'morvaneVideoIPC', { value: createVideoBridge(wire) });
} else {
  Object.defineProperty(globalThis, 'PageBridge', { value: createPageBridge(wire, desktop) });
}
