import { isPlayedFile } from '../../../morvane-core/shows/media-files';
import { findElement } from '../../../page/find-element';
import { countText } from '../../count-text';
import { atTheEnd, createCue, type Landing, landingOfNewCue } from '../../show-model';
import type { CueTable } from '../table/cue-table';
import { createLandingMark } from '../table/landing-mark';
import { type MediaDropTarget, resolveDropTarget } from './drop-target';
import { type ImportNeeds, importMedia } from './import-media';

/** Buttons and fields refuse files. */
const REFUSING = 'input, textarea, select, option, button, [contenteditable]';

/**
 * Takes files that are dragged over the cue list. Anywhere else they are refused: the browser would
 * open them in the place of the show.
 */
export function setupMediaDragDrop(
  services: ImportNeeds,
  { rowAt, rowOf }: Pick<CueTable, 'rowAt' | 'rowOf'>,
): void {
  const { show, settings, workspaceWindow, log } = services;
  const mark = createLandingMark(rowOf);
  const card = findElement('emptyImportCard');
  let isOverList = false;

  /** Null beside the rows. */
  function getTarget(event: DragEvent): MediaDropTarget | null {
    const at = rowAt(event);
    if (!at) return null;
    const { top, height } = at.row.getBoundingClientRect();
    return resolveDropTarget(show.visible.cues, at.cue, (event.clientY - top) / height);
  }

  function getLanding(event: DragEvent): Landing | null {
    const target = getTarget(event);
    if (!target) return null;
    // All files land at the same place, and what these are isn't known before the drop.
    const cue = createCue({ type: 'Audio', number: '', name: '' }, settings.document);
    return landingOfNewCue(show.visible.cues, cue, target);
  }

  function leave(): void {
    mark(null);
    if (!isOverList) return;
    isOverList = false;
    document.body.classList.remove('dragging-media-files');
    card.classList.remove('drag-over');
    workspaceWindow.showSaveState();
  }

  /**
   * Handles files over the cue list. Answers whether they can be dropped there; in any case nobody
   * else hears of them.
   */
  function take(event: DragEvent): boolean {
    event.preventDefault();
    event.stopPropagation();
    const { target, dataTransfer } = event;
    const isTaken =
      target instanceof Element &&
      target.closest('.cue-list-area') !== null &&
      target.closest(REFUSING) === null;
    if (dataTransfer) dataTransfer.dropEffect = isTaken ? 'copy' : 'none';
    if (!isTaken) leave();
    return isTaken;
  }

  function over(event: DragEvent): void {
    if (!hasFiles(event) || !take(event)) return;
    mark(getLanding(event));
    card.classList.toggle('drag-over', card.contains(event.target as Node));
    if (isOverList) return;
    isOverList = true;
    document.body.classList.add('dragging-media-files');
    const count = event.dataTransfer?.items.length ?? 1;
    workspaceWindow.setTemporaryStatusMessage(`Drop ${countText(count, 'file')}`);
  }

  function drop(event: DragEvent): void {
    if (!hasFiles(event) || !take(event)) return;
    const target = getTarget(event) ?? atTheEnd(show.visible.cues);
    leave();
    const files = [...(event.dataTransfer?.files ?? [])];
    if (!files.some(({ name }) => isPlayedFile(name))) {
      log('Drag drop ignored: no supported audio/video files');
    }
    importMedia(services, files, show.visible, target, 'Drag drop import failed');
  }

  const inCapture = { capture: true };
  window.addEventListener('dragenter', over, inCapture);
  window.addEventListener('dragover', over, inCapture);
  window.addEventListener('drop', drop, inCapture);
  // A drag that is given up may end without an event. The pointer only moves again once it is over.
  window.addEventListener('pointermove', leave);
  window.addEventListener('dragleave', ({ relatedTarget }) => relatedTarget ?? leave(), inCapture);
}

function hasFiles({ dataTransfer }: DragEvent): boolean {
  return dataTransfer?.types.includes('Files') ?? false;
}
