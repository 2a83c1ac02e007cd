import { html, nothing, render, svg } from 'lit-html';
import type { Point, TestPattern } from '../../bridge/requests/video';
import { findElement } from '../../page/find-element';

/** Shows on the output where a mask is being drawn by hand: its points, and the pointer. */
export function showPencilGuide({ width, height, editorOverlay }: TestPattern): void {
  const view = editorOverlay
    ? html`<svg viewBox="0 0 ${width} ${height}" preserveAspectRatio="none" aria-hidden="true">
        ${guideOf(editorOverlay, Math.min(width, height))}
      </svg>`
    : nothing;
  render(view, findElement('pencilGuide'));
}

function guideOf(
  { mask, points, pointer }: NonNullable<TestPattern['editorOverlay']>,
  smallerSide: number,
) {
  const placed = points.map(({ x, y }) => ({
    x: mask.x + x * mask.width,
    y: mask.y + y * mask.height,
  }));
  const dot = ({ x, y }: Point, radius: number) =>
    svg`<circle cx=${x} cy=${y} r=${radius}></circle>`;
  const line = [...placed, ...(pointer ? [pointer] : [])].map(({ x, y }) => `${x},${y}`);
  const reach = Math.max(10, smallerSide * 0.012);
  return [
    placed.length > 0 && svg`<polyline points=${line.join(' ')}></polyline>`,
    placed.map((point) => dot(point, 5)),
    pointer && [
      svg`<path d="M${pointer.x - reach} ${pointer.y}h${2 * reach}"></path>`,
      svg`<path d="M${pointer.x} ${pointer.y - reach}v${2 * reach}"></path>`,
      dot(pointer, 3),
    ],
  ].filter(Boolean);
}
