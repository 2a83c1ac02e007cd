/*
 * Draws the heading with the output's name, size and routing, and below it the buttons for undo,
 * redo, snapping and fit. It keeps no state: values come from the editor and the given tools, and
 * clicks go back to them.
 */
import { html } from 'lit-html';
import { parseVideoProfileResolution } from '../../../morvane-core/video/video-routes';
import type { MappingEditor } from '../editor';
import { readRoutingPreview } from './routing-preview';

interface Tools {
  /**
   * A factor, shown as a percentage: 1.12 reads 112%.
   */
  zoom: number;
  isSnapping: boolean;
  setSnapping(isOn: boolean): void;
  showWhole(): void;
}

/** What stands above the preview: whose it is, and the tools for it. */
export function drawPreviewHead(editor: MappingEditor, tools: Tools) {
  const { zoom, isSnapping, setSnapping, showWhole } = tools;
  // The empty object lets an absent selection be taken apart too; nothing is drawn then.
  const { output } = editor.selected ?? {};
  if (!output) return html``;
  const { width, height } = parseVideoProfileResolution(output.resolution);
  // editor.undo and editor.redo are handed over bare as listeners, so they must work without the
  // editor as their this.
  return html`<div class="preview-head">
      <h2>
        <span class="free-text" data-i18n-ignore title=${output.name}>${output.name}</span>
        <span data-ltr>${width} × ${height}</span>
      </h2>
      <span class="badge">${readRoutingPreview(output.id)}</span>
    </div>
    <div class="preview-tools">
      <button
        type="button"
        title="Undo (Ctrl + Z)"
        aria-label="Undo"
        ?disabled=${!editor.canUndo}
        @click=${editor.undo}
      >↶</button>
      <button
        type="button"
        title="Redo (Ctrl + Y)"
        aria-label="Redo"
        ?disabled=${!editor.canRedo}
        @click=${editor.redo}
      >↷</button>
      <label>
        <input
          type="checkbox"
          .checked=${isSnapping}
          @change=${({ currentTarget }: Event) => {
            setSnapping((currentTarget as HTMLInputElement).checked);
          }}
        />
        <span>🧲 Snap</span>
      </label>
      <span class="zoom">${Math.round(zoom * 100)}%</span>
      <button type="button" @click=${showWhole}>Fit</button>
    </div>`;
}
