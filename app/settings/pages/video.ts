/*
 * Joins the output tree, the preview, the configuration cards and the live test pattern into one
 * page. All of them work on the mapping held by the editor: when it reports a change, display
 * statuses are applied, the pattern follows and the page redraws. The parts refer to each other
 * through callbacks, since some are created later than the ones that need them. While the page is
 * shown, a key listener handles undo, redo and the end of a mask drawing.
 */
import { html } from 'lit-html';
import type { TestPattern } from '../../bridge/requests/video';
import { latinKey } from '../../morvane-core/control/keys';
import type { Scope } from '../../morvane-core/scope';
import { createNewId } from '../../morvane-core/video/copies';
import { ROUTING_PREVIEW } from '../../morvane-core/video/routing-preview';
import { videoLayoutPayloadForProfile } from '../../morvane-core/video/video-routes';
import { isOverlayOpen } from '../../page/overlays';
import { whoseKey } from '../../page/typing/follow-keys';
import { leavesCommands } from '../../page/typing/whose-key';
import { checkField } from '../fields';
import type { PageNeeds, SettingsPage } from '../settings-page';
import { drawVideoConfig } from '../video/cards/cards';
import { duplicateSelectedVideoItem } from '../video/commands';
import { createDisplays } from '../video/displays';
import { createMappingEditor } from '../video/editor';
import { createLivePattern } from '../video/live-pattern';
import { withMask } from '../video/mapping';
import { createOutputTree } from '../video/output-tree';
import { closeDrawing, isBeingDrawn } from '../video/preview/pencil';
import { createPreview } from '../video/preview/preview';

/** The outputs, and the zones and masks that are laid on the stage with them. */
export function createVideoPage(needs: PageNeeds): SettingsPage {
  const { bridge, copy, clock, setting, redraw } = needs;
  // `pattern` and `editor` are declared further down, so this callback must not run before the
  // whole page has been created. Only outputs whose device is available are passed on.
  const displays = createDisplays(bridge, copy, redraw, () =>
    pattern.displaysFound(editor.mapping.outputs.filter((output) => output.deviceAvailable)),
  );
  // Statuses come first, so that the pattern and the redraw both start from the updated outputs.
  const editor = createMappingEditor(copy, () => {
    displays.applyStatuses();
    pattern.follow();
    redraw();
  });
  const preview = createPreview({
    editor,
    // Functions rather than values, because `pattern` doesn't exist yet and its state changes
    // later.
    hasPattern: () => pattern.isOn,
    onPencil: () => pattern.follow(),
    redraw,
  });
  const tree = createOutputTree(needs, editor, displays);
  const pattern = createLivePattern(bridge, readPatterns, needs.windowScope);

  function readPatterns(): TestPattern[] {
    // The payload is spread first, so that the fields named below win over any of the same name in
    // it.
    return editor.mapping.outputs.map((output) => ({
      ...videoLayoutPayloadForProfile(output),
      id: output.id,
      display: output.display,
      displayId: output.displayId,
      editorOverlay: preview.pencilOn(output.id),
    }));
  }

  /** Enter and Escape end a drawing. Answers whether there is one. */
  function endDrawing(key: 'Enter' | 'Escape'): boolean {
    const { selected } = editor;
    // False tells `handleKey` that the key isn't ours, so Enter and Escape keep their usual effect
    // when no mask is being drawn.
    if (selected?.type !== 'mask' || !isBeingDrawn(selected.item)) return false;
    const { output, item } = selected;
    if (key === 'Escape') {
      // A shape that was left open earlier stays as it is; it just isn't drawn on any more.
      if (!editor.cancel()) editor.select({ outputId: output.id, layer: null });
      return true;
    }
    const closed = closeDrawing(item);
    // The same object back means that nothing was closed. The mapping stays untouched, but the key
    // still counts as used because a drawing is open.
    if (closed === item) return true;
    editor.go('drawing', (mapping) => withMask(mapping, output.id, item.id, () => closed));
    editor.end();
    return true;
  }

  function handleKey(event: KeyboardEvent): void {
    // Keys are left alone when they belong to whatever has the focus, when an overlay is open, or
    // while the preview is busy, so undo can't change the mapping in the middle of an action
    // there.
    if (!leavesCommands(whoseKey(event)) || isOverlayOpen() || preview.isBusy) return;
    const { key, ctrlKey, shiftKey } = event;
    const letter = latinKey(event).toLowerCase();
    const isOurs =
      key === 'Enter' || key === 'Escape'
        ? endDrawing(key)
        : ctrlKey && !shiftKey && ['z', 'y'].includes(letter);
    if (!isOurs) return;
    // Reached only for keys that are handled here; with the capturing listener, this keeps them
    // from the elements inside the page.
    event.preventDefault();
    event.stopPropagation();
    if (letter === 'z') editor.undo();
    if (letter === 'y') editor.redo();
  }

  return {
    title: 'Video',
    topic: 'Outputs',
    about: 'Display output profiles, masks, and Tavolen test pattern setup.',

    show(shown: Scope) {
      const events = new AbortController();
      const { signal } = events;
      window.addEventListener('keydown', handleKey, { signal, capture: true });
      // Browsers send this event to the other windows of the same origin, not to the one that
      // wrote, so the page picks up a change made elsewhere.
      window.addEventListener(
        'storage',
        ({ key }) => {
          if (key === ROUTING_PREVIEW) redraw();
        },
        { signal },
      );
      // One abort removes both listeners.
      shown.own(() => events.abort());
      preview.show(shown);
      displays.scan();
    },

    duplicate() {
      const newId = createNewId(editor.mapping.outputs, clock.date());
      // Skipped while the preview is busy, for the same reason as the keys.
      if (!preview.isBusy) editor.run(duplicateSelectedVideoItem(newId));
    },

    draw: () => html`<div class="video-columns">
        ${tree.draw()} ${preview.draw()}
        <div class="video-config">${drawVideoConfig(editor, displays)}</div>
      </div>
      <section class="pattern-bar">
        <h2>Test Pattern</h2>
        ${checkField({ label: 'Enable', value: pattern.isOn, write: switchPattern })}
        ${setting('video.testPattern.pattern', 'Pattern')}
        ${setting('video.renderingDevice', 'Rendering Device')}
      </section>`,
  };

  function switchPattern(isOn: boolean): void {
    pattern.switchTo(isOn);
    redraw();
  }
}
