import { html } from 'lit-html';
import { openPopupMenu } from '../../../page/popup-menu';
import type { EnvelopeCurve } from './envelope';

/** Opens a menu at the pointer with what can be done with the selected point. */
export function showGainMenu(event: MouseEvent, envelope: EnvelopeCurve): void {
  const point = envelope.selected();
  const way = (interpolation: 'linear' | 'curve', text: string) => html`<button
    type="button"
    role="menuitemradio"
    aria-checked=${point?.interpolation === interpolation}
    ?disabled=${!point}
    @click=${() => envelope.setInterpolation(interpolation)}
  >${point?.interpolation === interpolation ? '✓ ' : ''}${text}</button>`;
  openPopupMenu(
    event,
    html`${way('linear', 'Linear')}${way('curve', 'Curve')}
      <hr />
      <button type="button" @click=${envelope.deleteSelected}>Delete</button>`,
  );
}
