import { html, render } from 'lit-html';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';

/** Names the cue that the next GO plays, as long as the page lives. */
export function showNextCue({ show, clock }: Needs<'show' | 'clock'>, label: HTMLElement): void {
  const drawSoon = oncePerFrame(clock, () => {
    const { cues, selection } = show.visible;
    const cue = selection.current;
    const number = cue && (cue.number || String(cues.indexOf(cue) + 1));
    const name = cue?.name || 'Untitled Cue';
    label.title = cue ? `${number} · ${name}` : '';
    const short = truncateCueNameForPanel(name);
    // Number and name each keep to their own direction of writing.
    const texts = html`<bdi>${number}</bdi> · <bdi>${short}</bdi>`;
    render(cue ? texts : 'No cue selected', label);
  });
  label.replaceChildren();
  show.onChange(drawSoon);
  drawSoon();
}

export function truncateCueNameForPanel(name: string, maxLen = 28): string {
  return name.length <= maxLen ? name : `${name.slice(0, maxLen - 3).trimEnd()}...`;
}
