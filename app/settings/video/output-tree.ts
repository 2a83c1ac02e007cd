import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { VideoLayer } from '../../bridge/requests/video';
import type { VideoOutputProfile } from '../../morvane-core/settings/profiles';
import { createNewId } from '../../morvane-core/video/copies';
import { VIDEO_LIMITS } from '../../morvane-core/video/limits';
import type { PageNeeds } from '../settings-page';
import { addMask, addOutput, addZone, deleteLayer, deleteOutput, hasRoomFor } from './commands';
import { chooseDisplayForNewOutput } from './display-options';
import type { Displays } from './displays';
import type { MappingEditor } from './editor';
import { isSameLayer, type Selection, withItemName } from './mapping';
import { createRowDrag } from './row-drag';

/** The outputs with the layers that lie on them, the lowest first. */
export interface OutputTree {
  draw(): unknown;
  /** A press anywhere else closes the menu of an output. */
  closeMenu(): void;
}

const SIGNS = { zone: '▣', mask: '◩' } as const;
const NAMES = { zone: 'Zone', mask: 'Mask' } as const;

export function createOutputTree(
  { clock, redraw }: Pick<PageNeeds, 'clock' | 'redraw'>,
  editor: MappingEditor,
  displays: Displays,
): OutputTree {
  const drag = createRowDrag(editor);
  let menuOf: string | null = null;
  let renamed: Selection | null = null;

  const newId = () => createNewId(editor.mapping.outputs, clock.date());
  const isSame = (one: Selection | null, outputId: string, layer: VideoLayer | null) =>
    one?.outputId === outputId && isSameLayer(one.layer, layer);

  function rename(selection: Selection, text: string): void {
    renamed = null;
    const name = text.trim();
    if (name !== '') editor.run((mapping) => withItemName(mapping, selection, name));
    redraw();
  }

  function drawName(selection: Selection, name: string) {
    const select = () => editor.select(selection);
    if (isSame(renamed, selection.outputId, selection.layer)) {
      return html`<input
        class="entry"
        aria-label="Name"
        maxlength=${VIDEO_LIMITS.letters}
        .value=${name}
        @focusout=${({ currentTarget }: Event) => {
          if (renamed) rename(selection, (currentTarget as HTMLInputElement).value);
        }}
        @keydown=${(event: KeyboardEvent) => {
          if (event.key === 'Escape') renamed = null;
          if (event.key === 'Escape') redraw();
          if (event.key === 'Enter') (event.currentTarget as HTMLElement).blur();
        }}
      />`;
    }
    const shown = editor.selected;
    const shownLayer =
      shown && shown.type !== 'output' ? { type: shown.type, id: shown.item.id } : null;
    const isShown =
      shown?.output.id === selection.outputId && isSameLayer(shownLayer, selection.layer);
    return html`<button
      type="button"
      class="entry"
      aria-current=${isShown}
      title=${name}
      data-i18n-ignore
      @click=${select}
      @dblclick=${(event: MouseEvent) => {
        renamed = selection;
        redraw();
        focusField((event.currentTarget as HTMLElement).parentElement);
      }}
    >${selection.layer ? html`<span aria-hidden="true">${SIGNS[selection.layer.type]}</span>` : nothing}<span>${name}</span></button>`;
  }

  /** Gives the focus to the field in the row, which is drawn with the next frame. */
  function focusField(row: HTMLElement | null): void {
    clock.frame(() => {
      const field = row?.querySelector('input');
      field?.focus();
      field?.select();
    });
  }

  function drawOutput(output: VideoOutputProfile, at: number) {
    const { id, name, isDefault } = output;
    return html`<div class="output-row" data-output=${id}>
        ${isDefault ? html`<span></span>` : removeButton('Delete output', () => editor.run(deleteOutput(id)))}
        ${drawName({ outputId: id, layer: null }, name || `Output ${at + 1}`)}
        <button
          type="button"
          title="Zone or Mask"
          aria-label="Zone or Mask"
          aria-expanded=${menuOf === id}
          @click=${(event: Event) => {
            event.stopPropagation();
            menuOf = menuOf === id ? null : id;
            redraw();
          }}
        >+</button>
        ${menuOf === id ? drawMenu(output) : nothing}
      </div>
      ${repeat(
        output.layers,
        (layer) => `${layer.type} ${layer.id}`,
        (layer, at) => drawLayer(output, layer, at),
      )}`;
  }

  function drawMenu(output: VideoOutputProfile) {
    const entry = (type: VideoLayer['type'], add: typeof addZone) => html`<button
      type="button"
      ?disabled=${!hasRoomFor(output, type)}
      @click=${() => editor.run(add(output.id, newId()))}
    >${NAMES[type]}</button>`;
    return html`<div class="layer-menu">${entry('zone', addZone)}${entry('mask', addMask)}</div>`;
  }

  function drawLayer(output: VideoOutputProfile, layer: VideoLayer, at: number) {
    const { type, id } = layer;
    const items: readonly { id: string; name: string }[] =
      type === 'zone' ? output.zones : output.masks;
    const name = items.find((item) => item.id === id)?.name || `${NAMES[type]} ${at + 1}`;
    const canGo = type === 'mask' || output.zones.length > 1;
    return html`<div
      class="layer-row"
      data-item=${id}
      draggable="true"
      @dragstart=${(event: DragEvent) => drag.start(event, output.id, layer)}
      @dragover=${(event: DragEvent) => drag.over(event, output.id)}
      @dragleave=${drag.leave}
      @drop=${(event: DragEvent) => drag.drop(event, output.id, layer)}
      @dragend=${drag.end}
    >
      ${canGo ? removeButton(`Delete ${type}`, () => editor.run(deleteLayer(output.id, layer))) : html`<span></span>`}
      ${drawName({ outputId: output.id, layer }, name)}
    </div>`;
  }

  const removeButton = (hint: string, remove: () => void) => html`<button
    type="button"
    title=${hint}
    aria-label=${hint}
    @click=${remove}
  >×</button>`;

  return {
    closeMenu() {
      if (menuOf === null) return;
      menuOf = null;
      redraw();
    },
    draw() {
      const { outputs } = editor.mapping;
      return html`<section class="output-tree">
        <h2>Output Devices</h2>
        <div>${repeat(outputs, ({ id }) => id, drawOutput)}</div>
        <button
          type="button"
          ?disabled=${outputs.length >= VIDEO_LIMITS.outputs}
          @click=${() => {
            const display = chooseDisplayForNewOutput(outputs, displays.catalog);
            editor.run(addOutput(newId(), display));
          }}
        >+ Add Output</button>
      </section>`;
    },
  };
}
