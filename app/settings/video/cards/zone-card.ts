/*
 * Draws the form for one zone: buttons for its geometry mode, a reset, and fields for its name,
 * place, size, fit and visibility. The form stores nothing itself. A change becomes a command that
 * rewrites the zone and goes to the editor, either as a whole step for Undo or as part of one that
 * goes on.
 */
import { html } from 'lit-html';
import type { VideoZone } from '../../../bridge/requests/video';
import { FIT_MODE, GEOMETRY_MODE } from '../../../morvane-core/settings/video-profiles';
import type { Size } from '../../../morvane-core/video/box';
import { VIDEO_LIMITS } from '../../../morvane-core/video/limits';
import { keepZoneInside } from '../../../morvane-core/video/outputs';
import {
  resetZoneToFullOutput,
  setZoneGeometryMode,
} from '../../../morvane-core/video/zone-geometry';
import type { MappingEditor } from '../editor';
import { withZone } from '../mapping';
import { fieldsOf, toolButton } from './item-fields';

const SIGNS: Record<VideoZone['geometryMode'], string> = {
  transform: '▭',
  vertex: '◇',
  mesh3: '3×3',
  mesh4: '4×4',
};

/** The editor of one zone, for an output of this size. */
export function drawZoneCard(editor: MappingEditor, outputId: string, zone: VideoZone, size: Size) {
  const set = (step: string | null, change: (zone: VideoZone) => VideoZone) => {
    // Finds the zone by its id in the mapping that the editor hands over. While a step goes on,
    // that is the mapping from before it, not the one drawn here.
    const command = (mapping: MappingEditor['mapping']) =>
      withZone(mapping, outputId, zone.id, change);
    if (step === null) editor.run(command);
    else editor.go(step, command);
  };
  // A typed value passes through `keepZoneInside` after the change. The mode and reset buttons
  // call `set` directly and give the size to their own functions.
  const { text, number, check, choice } = fieldsOf(editor, zone, (step, change) =>
    set(step, (zone) => keepZoneInside(change(zone), size)),
  );
  return html`<section class="fields">
    <h2>Zone Configuration</h2>
    <div class="tool-row" role="toolbar" aria-label="Zone geometry mode">
      <span>Mode</span>
      ${GEOMETRY_MODE.choices.map(([mode, hint]) =>
        toolButton(SIGNS[mode], hint, zone.geometryMode === mode, () =>
          set(null, (zone) => setZoneGeometryMode(zone, size, mode)),
        ),
      )}
      <button
        type="button"
        title="Reset to full output"
        @click=${() => set(null, (zone) => resetZoneToFullOutput(zone, size))}
      >Reset</button>
    </div>
    ${text('name', 'Zone Name')}
    ${number('x', 'Position X')}
    ${number('y', 'Position Y')}
    ${number('width', 'Width', VIDEO_LIMITS.zonePixels)}
    ${number('height', 'Height', VIDEO_LIMITS.zonePixels)}
    ${choice('fitMode', 'Fit Mode', FIT_MODE.choices)}
    ${check('visible', 'Visible')}
  </section>`;
}
