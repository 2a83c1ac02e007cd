/**
 * Gives a page its `PageBridge`, or a video output its `morvaneVideoIPC` alone, before the page's first script runs. The main process wraps this
 * file's bundle into a function that knows the two names below, so that nothing else in the page
 * ever sees them.
 */
import type { PageKind } from './operations';
import { createPageBridge } from './page-bridge';
import { connectWire } from './page-wire';
import { createVideoBridge } from './video-bridge';

declare const desktop: { pathOf(file: File): string };
declare const admission: { address: string; protocols: string[]; kind: PageKind };

const wire = connectWire(new WebSocket(admission.address, admission.protocols));
if (admission.kind === 'output') {
  Object.defineProperty(globalThis, 'morvaneVideoIPC', { value: createVideoBridge(wire) });
} else {
  Object.defineProperty(globalThis, 'PageBridge', {
    value: createPageBridge(wire, (file) => desktop.pathOf(file)),
  });
}
