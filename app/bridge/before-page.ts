/**
 * Gives a page its `PageBridge` before the page's first script runs. The main process wraps this
 * file's bundle into a function that knows the two names below, so that nothing else in the page
 * ever sees them.
 */
import { createPageBridge } from './page-bridge';
import { connectWire } from './page-wire';

declare const desktop: { pathOf(file: File): string };
declare const admission: { address: string; protocols: string[] };

const wire = connectWire(new WebSocket(admission.address, admission.protocols));
Object.defineProperty(globalThis, 'PageBridge', {
  value: createPageBridge(wire, (file) => desktop.pathOf(file)),
});
