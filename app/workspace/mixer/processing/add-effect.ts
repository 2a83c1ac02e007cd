import { html, nothing, render, type TemplateResult } from 'lit-html';
import { openOverlay } from '../../../page/overlays';
import type { Cue } from '../../show-model';

/** The effects that the box offers, by what they change. */
interface Category {
  name: string;
  effects: readonly string[];
}

const PICTURE = ['Opacity', 'Brightness', 'Contrast', 'Saturation', 'Crop', 'Zoom'];
const LIBRARY: readonly Category[] = [
  { name: 'Audio', effects: ['EQ', 'Compressor', 'Limiter', 'Reverb', 'Delay'] },
  { name: 'Video', effects: PICTURE },
  { name: 'Image', effects: PICTURE },
];

/** Asks for an effect for this cue. Only the EQ is there yet; answers whether it was chosen. */
export async function askForEq(cue: Cue): Promise<boolean> {
  const list = document.createElement('div');
  list.className = 'effect-library';
  const fill = (search: string) => render(drawLibrary(cue, search), list);
  fill('');
  const content = html`<input
      autofocus
      placeholder="Search effects..."
      aria-label="Search effects..."
      @input=${({ target }: InputEvent) => fill((target as HTMLInputElement).value)}
    />${list}`;
  const answer = await openOverlay<'add' | null>({
    variant: 'info',
    title: 'Add Effect',
    message: '',
    content,
    buttons: [
      { text: 'Close', answer: null },
      { text: 'Add', answer: 'add' },
    ],
    dismissed: null,
  });
  return answer === 'add' && list.querySelector('button:enabled') !== null;
}

function drawLibrary(cue: Cue, search: string): unknown {
  const wanted = search.trim().toLowerCase();
  const own = LIBRARY.filter(({ name }) => name === cue.type);
  const categories = (own.length > 0 ? own : LIBRARY).map(({ name, effects }) => ({
    name,
    effects: effects.filter((effect) =>
      [effect, name].some((text) => text.toLowerCase().includes(wanted)),
    ),
  }));
  if (categories.every(({ effects }) => effects.length === 0)) return 'No effects found.';
  return categories.map(({ name, effects }) =>
    effects.length > 0
      ? html`<h3>${name}</h3>${effects.map((effect) => drawChoice(name, effect))}`
      : nothing,
  );
}

function drawChoice(category: string, effect: string): TemplateResult {
  const isThere = effect === 'EQ';
  // The box closes by its own buttons, of which the last one adds.
  const choose = ({ currentTarget }: MouseEvent) =>
    (currentTarget as HTMLElement)
      .closest('dialog')
      ?.querySelector<HTMLElement>('.overlay-buttons button:last-child')
      ?.click();
  return html`<button type="button" class="effect-choice" ?disabled=${!isThere} @click=${choose}>
    <b>${effect}</b> <small>${isThere ? 'Audio · P1.1' : `${category} · coming later`}</small>
  </button>`;
}
