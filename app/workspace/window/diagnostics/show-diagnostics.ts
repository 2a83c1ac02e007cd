/*
 * Collects the lifecycle numbers of the page and presents them as text, in an overlay and on the
 * clipboard. The snapshot joins the running counters with what the document and the browser report
 * at that moment. The command awaits the transport's report, then takes the snapshot through the
 * window service, and stays pending until the overlay is closed.
 */
import { html } from 'lit-html';
import { copyText } from '../../../page/copy-text';
import { openOverlay } from '../../../page/overlays';
import { MorvaneLifecycleDebugCounters } from '../../lifecycle-counters';
import type { Needs } from '../../services';
import { formatMorvaneLifecycleDebugSnapshot, type LifecycleSnapshot } from './lifecycle-text';

/** Chromium alone tells how much a page's script holds. */
interface Memory {
  usedJSHeapSize: number;
  totalJSHeapSize: number;
  jsHeapSizeLimit: number;
}

export function getMorvaneLifecycleDebugSnapshot(
  workspaceMode: LifecycleSnapshot['workspaceMode'],
): LifecycleSnapshot {
  const counters = MorvaneLifecycleDebugCounters;
  // The standard type lacks this property. Where the browser lacks it too, the heap fields become
  // null.
  const { memory } = performance as Performance & { memory?: Memory };
  const count = (selector: string) => document.querySelectorAll(selector).length;
  // The spread copies the counters, so later counting leaves this snapshot as it is. With 5 frames
  // scheduled, 3 completed and 1 cancelled, 1 is pending; ignored ones don't enter.
  return {
    ...counters,
    workspaceMode,
    workspaceRafPending:
      counters.workspaceRafScheduled -
      counters.workspaceRafCompleted -
      counters.workspaceRafCancelled,
    cueRowCount: count('.cue-row'),
    videoElementCount: count('video'),
    audioElementCount: count('audio'),
    heapUsedBytes: memory?.usedJSHeapSize ?? null,
    heapTotalBytes: memory?.totalJSHeapSize ?? null,
    heapLimitBytes: memory?.jsHeapSizeLimit ?? null,
  };
}

/** Puts on the clipboard, and shows, what helps to find out why the page is slow. */
export async function showMorvaneLifecycleDiagnostics(
  services: Needs<'workspaceWindow' | 'transport'>,
): Promise<void> {
  // Awaited before the snapshot, so that the numbers aren't older than the report. If it rejects,
  // nothing is copied or shown.
  const preparation = await services.transport.getPreparationReport();
  const snapshot = services.workspaceWindow.getMorvaneLifecycleDebugSnapshot();
  const text = `${formatMorvaneLifecycleDebugSnapshot(snapshot)}\n\n${preparation}`;
  const closed = openOverlay({
    variant: 'info',
    title: 'Lifecycle Diagnostics',
    message: copyText(text)
      ? 'Lifecycle diagnostics copied to clipboard.'
      : 'Clipboard copy was blocked. Select the text below and copy it.',
    content: html`<textarea
      class="diagnostics-text"
      readonly
      autofocus
      wrap="off"
      aria-label="Lifecycle Diagnostics"
      data-i18n-ignore
      .value=${text}
    ></textarea>`,
    buttons: [
      { text: 'Copy', act: () => copyText(text) },
      { text: 'OK', answer: null },
    ],
    dismissed: null,
  });
  // Matches only when the field has the focus by now; otherwise both calls below are skipped.
  const shownText = document.querySelector<HTMLTextAreaElement>('.diagnostics-text:focus');
  shownText?.select();
  // Selecting the text has scrolled to its end.
  shownText?.scrollTo(0, 0);
  await closed;
}
