/*
 * Draws the list of outputs and their layers from the editor's current mapping, and turns clicks
 * into editor commands or selections. Pressing a layer row hands the drag to dragLayer. The one
 * piece of state kept here is which row is being renamed: a double click sets it and the end of
 * the name field clears it. Both redraw by themselves, since no editor command is involved in that
 * change.
 */
import { html, nothing } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import type { VideoLayer } from '../../bridge/requests/video';
import { MOST_PROFILES } from '../../morvane-core/settings/profile-list';
import type { VideoOutputProfile } from '../../morvane-core/settings/profiles';
import { createNewId } from '../../morvane-core/video/copies';
import { VIDEO_LIMITS } from '../../morvane-core/video/limits';
import { nameField } from '../../page/name-field';
import { openPopupMenu } from '../../page/popup-menu';
import { removeButton } from '../../page/remove-button';
import type { PageNeeds } from '../settings-page';
import { addMask, addOutput, addZone, deleteLayer, deleteOutput, hasRoomFor } from './commands';
import { chooseDisplayForNewOutput } from './display-options';
import type { Displays } from './displays';
import type { MappingEditor } from './editor';
import { isSameLayer, type Selection, withItemName } from './mapping';
import { dragLayer } from './row-drag';

/** The outputs with the layers that lie on them, the lowest first. */
export interface OutputTree {
  draw(): unknown;
}

const SIGNS = { zone: '▣', mask: '◩' } as const;
const NAMES = { zone: 'Zone', mask: 'Mask' } as const;

/** A row that was just added stands in the page only when all has been drawn. */
function bringIntoView(row: Element | undefined): void {
  // With 'nearest' a row that is already in view stays put. The ref directive also calls back with
  // undefined when the row goes away, hence the optional call.
  queueMicrotask(() => row?.scrollIntoView({ block: 'nearest' }));
}

export function createOutputTree(
  { clock, redraw }: Pick<PageNeeds, 'clock' | 'redraw'>,
  editor: MappingEditor,
  displays: Displays,
): OutputTree {
  // Holds ids rather than a position, so the name field stays with its row when rows are added or
  // change places.
  let renamed: Selection | null = null;

  // Called when a button is pressed, not while drawing, so the id is made against the outputs as
  // they are at that moment.
  const newId = () => createNewId(editor.mapping.outputs, clock.date());
  const isSame = (one: Selection | null, outputId: string, layer: VideoLayer | null) =>
    one?.outputId === outputId && isSameLayer(one.layer, layer);

  function rename(selection: Selection, text: string): void {
    // A blank name runs no command, so the old one stays: "  Left " is stored as "Left", and three
    // spaces change nothing.
    const name = text.trim();
    if (name !== '') editor.run((mapping) => withItemName(mapping, selection, name));
  }

  function drawName(selection: Selection, name: string) {
    const select = () => editor.select(selection);
    if (isSame(renamed, selection.outputId, selection.layer)) {
      return nameField({
        name,
        label: 'Name',
        longest: VIDEO_LIMITS.letters,
        store: (text) => rename(selection, text),
        end() {
          renamed = null;
          redraw();
        },
      });
    }
    const shown = editor.selected;
    // Brings the selected item into the shape of a layer, with null for an output, so that it can
    // be compared with the row's own.
    const shownLayer =
      shown && shown.type !== 'output' ? { type: shown.type, id: shown.item.id } : null;
    // The layer has to match as well: while a zone is selected, the row of its output isn't
    // marked, because that row stands for layer null.
    const isShown =
      shown?.output.id === selection.outputId && isSameLayer(shownLayer, selection.layer);
    // bringIntoView is the same function at each draw, so lit calls it when a row becomes the
    // selected one and not at every redraw. An inline function here would scroll the list back
    // each time.
    return html`<button
      type="button"
      class="entry"
      aria-current=${isShown}
      title=${name}
      data-i18n-ignore
      @click=${select}
      @dblclick=${() => {
        renamed = selection;
        redraw();
      }}
      ${isShown ? ref(bringIntoView) : nothing}
    >${selection.layer ? html`<span aria-hidden="true">${SIGNS[selection.layer.type]}</span>` : nothing}<span class="free-text">${name}</span></button>`;
  }

  function drawOutput(output: VideoOutputProfile, at: number) {
    const { id, name, isDefault } = output;
    // The default output gets no delete action. Its layers follow as rows beside it, not inside
    // it, and their key joins type and id, so a zone and a mask with equal ids would still be two
    // rows.
    return html`<div class="list-row" data-output=${id}>
        ${drawName({ outputId: id, layer: null }, name || `Output ${at + 1}`)}
        <button
          type="button"
          title="Zone or Mask"
          aria-label="Zone or Mask"
          aria-haspopup="menu"
          @click=${(event: MouseEvent) => openPopupMenu(event, drawMenu(output))}
        >+</button>
        ${removeButton('Delete output', isDefault ? undefined : () => editor.run(deleteOutput(id)))}
      </div>
      ${repeat(
        output.layers,
        (layer) => `${layer.type} ${layer.id}`,
        (layer, at) => drawLayer(output, layer, at),
      )}`;
  }

  function drawMenu(output: VideoOutputProfile) {
    // Each kind is disabled by itself once the output has no room for it. Both commands have to
    // take the same arguments, output id and new id, to fit the type of add.
    const entry = (type: VideoLayer['type'], add: typeof addZone) => html`<button
      type="button"
      ?disabled=${!hasRoomFor(output, type)}
      @click=${() => editor.run(add(output.id, newId()))}
    >${NAMES[type]}</button>`;
    return html`${entry('zone', addZone)}${entry('mask', addMask)}`;
  }

  function drawLayer(output: VideoOutputProfile, layer: VideoLayer, at: number) {
    const { type, id } = layer;
    const items: readonly { id: string; name: string }[] =
      type === 'zone' ? output.zones : output.masks;
    // The position counts zones and masks together, as they lie in output.layers: an unnamed mask
    // above two zones is called "Mask 3".
    const name = items.find((item) => item.id === id)?.name || `${NAMES[type]} ${at + 1}`;
    // An output keeps at least one zone: the delete action is withheld from the last one, while
    // masks can all go.
    const canGo = type === 'mask' || output.zones.length > 1;
    return html`<div
      class="list-row layer-row"
      data-of=${output.id}
      data-type=${type}
      data-item=${id}
      @pointerdown=${(press: PointerEvent) => dragLayer(editor, press, output.id, layer)}
    >
      ${drawName({ outputId: output.id, layer }, name)}
      ${removeButton(`Delete ${type}`, canGo ? () => editor.run(deleteLayer(output.id, layer)) : undefined)}
    </div>`;
  }

  return {
    draw() {
      // Read at each draw, as commands replace the mapping. Keys by id let lit move the rows of an
      // output instead of filling them anew.
      const { outputs } = editor.mapping;
      return html`<section class="output-tree">
        <h2>Output Devices</h2>
        <div>${repeat(outputs, ({ id }) => id, drawOutput)}</div>
        <button
          type="button"
          ?disabled=${outputs.length >= MOST_PROFILES}
          @click=${() => {
            const display = chooseDisplayForNewOutput(outputs, displays.catalog);
            editor.run(addOutput(newId(), display));
          }}
        >+ Add Output</button>
      </section>`;
    },
  };
}
