import { html } from 'lit-html';
import { parseVideoProfileResolution } from '../../../morvane-core/video/video-routes';
import type { Displays } from '../displays';
import type { MappingEditor } from '../editor';
import { drawMaskCard } from './mask-card';
import { drawOutputCard } from './output-card';
import { drawZoneCard } from './zone-card';

/** The properties of what is selected. */
export function drawVideoConfig(editor: MappingEditor, displays: Displays) {
  const { selected } = editor;
  if (!selected) return html`<section><p>No Output Selected</p></section>`;
  const { output } = selected;
  const size = parseVideoProfileResolution(output.resolution);
  if (selected.type === 'zone') return drawZoneCard(editor, output.id, selected.item, size);
  if (selected.type === 'mask') return drawMaskCard(editor, output.id, selected.item, size);
  return drawOutputCard(editor, output, displays);
}
