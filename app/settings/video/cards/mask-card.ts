import { html } from 'lit-html';
import type { VideoMask } from '../../../bridge/requests/video';
import { MASK_SHAPE } from '../../../morvane-core/settings/video-profiles';
import type { Size } from '../../../morvane-core/video/box';
import { VIDEO_LIMITS } from '../../../morvane-core/video/limits';
import { keepInside } from '../../../morvane-core/video/outputs';
import type { MappingEditor } from '../editor';
import { selectedOf, withMask } from '../mapping';
import { beginDrawing, isBeingDrawn } from '../preview/pencil';
import { fieldsOf, toolButton } from './item-fields';

const OPACITIES = [25, 50, 75, 100].map((percent) => [percent, `${percent}%`] as const);
const SIGNS: Record<VideoMask['shape'], string> = {
  rectangle: '□',
  ellipse: '◯',
  diamond: '◇',
  star: '☆',
  polygon: '✏',
};

/** The editor of one mask, for an output of this size. */
export function drawMaskCard(editor: MappingEditor, outputId: string, mask: VideoMask, size: Size) {
  const commandOf =
    (change: (mask: VideoMask) => VideoMask) => (mapping: MappingEditor['mapping']) =>
      withMask(mapping, outputId, mask.id, change);
  const { text, number, check, choice } = fieldsOf(editor, mask, (step, change) => {
    const command = commandOf((mask) => {
      const changed = change(mask);
      return { ...changed, ...keepInside(changed, size, VIDEO_LIMITS.maskPixels) };
    });
    if (step === null) editor.run(command);
    else editor.go(step, command);
  });

  function chooseShape(shape: VideoMask['shape']): void {
    if (shape === 'polygon') {
      editor.go(
        'drawing',
        commandOf((mask) => beginDrawing(mask, size)),
      );
      return;
    }
    const selected = selectedOf(editor.mapping);
    if (selected?.type !== 'mask') return;
    // The shape takes the place of what was drawn by hand so far, in the same step for Undo.
    const shaped = { ...selected.item, shape, closed: true };
    const command = commandOf(() => shaped);
    if (isBeingDrawn(selected.item)) editor.go('drawing', command);
    else editor.run(command);
    editor.end();
  }

  return html`<section class="fields">
    <h2>Mask Configuration</h2>
    ${text('name', 'Mask Name')}
    ${number('x', 'Position X')}
    ${number('y', 'Position Y')}
    ${number('width', 'Width', VIDEO_LIMITS.maskPixels)}
    ${number('height', 'Height', VIDEO_LIMITS.maskPixels)}
    ${choice('opacity', 'Opacity', OPACITIES)}
    ${check('visible', 'Visible')}
    <div class="tool-row" role="toolbar" aria-label="Mask shape">
      ${MASK_SHAPE.choices.map(([shape, hint]) =>
        toolButton(SIGNS[shape], hint, mask.shape === shape, () => chooseShape(shape)),
      )}
    </div>
  </section>`;
}
