/*
 * Builds the strips of the mixer grid and keeps them in step with the outputs and the cue being
 * edited. Drawing goes one way: the caller hands over routes, the grid is brought to the right
 * count, and the strips show their route. Editing goes the other way: a control reads its text or
 * value, `change` turns it into cue fields, and `show.edit` writes them under the output's name.
 * Levels go straight to the meters and touch no cue.
 */
import { html, render } from 'lit-html';
import { formatDbValue, normalizeDbValue, readTypedDb } from '../../../morvane-core/sound/levels';
import type { Needs } from '../../services';
import type { Cue, MixerOutputRoute } from '../../show-model';
import { getOutputRoute, getRouteTrim } from '../levels/routes';
import { showLevel } from '../meters/meter-scale';
import { bindFader } from './fader';
import { bindOutputName } from './output-name';
import type { Outputs } from './outputs';
import { changeMixerOutput, normalizeMixerRouteInput, readTypedChannel } from './strip-edit';

/** One strip an output: its name, its trim, and which channels of the source reach it. */
export interface Strips {
  /**
   * The routes must stand in the order of their outputs, from 1 on, since a strip takes the one at
   * its own place.
   */
  draw(routes: readonly MixerOutputRoute[], selectedOutput: number): void;
  /** Linear levels, by output. */
  showLevels(levels: readonly number[]): void;
}

interface Strip {
  draw(route: MixerOutputRoute, isSelected: boolean): void;
  showLevel(level: number): void;
}

export function createStrips(
  services: Needs<'show' | 'editInProgress'>,
  grid: HTMLElement,
  outputs: Outputs,
): Strips {
  // Strip n stands at index n - 1 here and in the grid, so the two must shrink and grow together.
  let strips: readonly Strip[] = [];

  /** Strips that are there stay, with what is being typed in them. */
  function setCount(count: number): void {
    while (grid.children.length > count) grid.lastElementChild?.remove();
    strips = strips.slice(0, count);
    while (strips.length < count) {
      // Outputs count from 1: with 16 strips in place, the next one is made for output 17.
      const strip = createStrip(services, strips.length + 1, outputs);
      grid.append(strip.element);
      strips = [...strips, strip];
    }
  }

  return {
    draw(routes, selectedOutput) {
      if (strips.length !== outputs.count) setCount(outputs.count);
      // A cue can name an output beyond the last strip. With 16 strips, a selected output of 20
      // marks strip 1, and the cue itself stays as it is.
      const selected = selectedOutput <= strips.length ? selectedOutput : 1;
      for (const [index, strip] of strips.entries()) {
        const route = routes[index];
        // Without a route a strip keeps what it showed before.
        if (route) strip.draw(route, route.output === selected);
      }
    },
    showLevels(levels) {
      // A strip for which no level comes falls to 0, so that its meter doesn't stand still at an
      // old level.
      for (const [index, strip] of strips.entries()) strip.showLevel(levels[index] ?? 0);
    },
  };
}

function createStrip(
  services: Needs<'show' | 'editInProgress'>,
  output: number,
  outputs: Outputs,
): Strip & { element: HTMLElement } {
  const { show, editInProgress } = services;
  const element = document.createElement('div');
  element.className = 'mixer-strip';
  element.dataset.output = String(output);
  // Rendered once for the life of the strip. Later draws set values on these same elements, which
  // is why they can be looked up once below.
  render(
    html`<header title="Double-click to rename">
        <b data-i18n-ignore>${output}</b>
        <span class="out-name free-text" data-i18n-ignore tabindex="0"></span>
      </header>
      <div class="meter-bar" aria-hidden="true"></div>
      <input class="output-fader" type="range" min="-60" max="10" step="0.1" />
      <input class="output-db" title="Type output dB" inputmode="decimal" size="5" />
      <label>L <input class="source-left" maxlength="2" inputmode="numeric" size="2" /></label>
      <label>R <input class="source-right" maxlength="2" inputmode="numeric" size="2" /></label>`,
    element,
  );
  const find = <Kind extends HTMLElement>(name: string) =>
    element.querySelector(`.${name}`) as Kind;
  const meter = find('meter-bar');
  const fader = find<HTMLInputElement>('output-fader');
  const drawName = bindOutputName(services, find('out-name'), outputs, output);

  // The common way of the fader and the boxes into the cue. The output's name serves twice: as the
  // label of the undo step, and as the name in a row that the cue doesn't have yet.
  function change(cue: Cue, changed: Partial<MixerOutputRoute>): void {
    const name = outputs.nameOf(output);
    const fields = changeMixerOutput(cue, output, changed, name);
    show.edit({ undo: name }, (write) => write.cue(cue, fields));
  }
  bindFader(services, fader, {
    of: (cue) => getOutputRoute(cue, output).gainDb,
    store: (gainDb, cue) => change(cue, { gainDb }),
  });
  const drawDb = editInProgress.write(find('output-db'), {
    show: ([cue]) => (cue ? formatDbValue(getOutputRoute(cue, output).gainDb) : ''),
    store(text, [cue]) {
      const level = readTypedDb(text);
      // Text that gives no level changes nothing; the cue keeps its gain.
      if (!cue || level === undefined) return;
      // The strip shows one decimal, and what is shown is stored.
      change(cue, { gainDb: Number(normalizeDbValue(level).toFixed(1)) });
    },
  });
  const drawSources = (['leftSource', 'rightSource'] as const).map((side) =>
    editInProgress.write(find(side === 'leftSource' ? 'source-left' : 'source-right'), {
      show: ([cue]) => (cue ? getOutputRoute(cue, output)[side] : ''),
      store(text, [cue]) {
        const channel = readTypedChannel(text);
        // "P" is no channel and is dropped. A cleared box is stored as "0", and "7" as "2",
        // because a source has no channel beyond its right one.
        if (!cue || channel === undefined) return;
        change(cue, { [side]: normalizeMixerRouteInput(channel) });
      },
    }),
  );
  // Clicks in the fader and the boxes bubble up to here, so using a control selects its strip,
  // too. The check below keeps repeated clicks from writing the same selection again.
  element.addEventListener('click', () => {
    const [cue] = editInProgress.cues;
    if (!cue || cue.selectedMixerOutputNumber === output) return;
    // The selected strip is no change of the show, and is saved with the next one.
    show.edit({ unsaved: false }, (write) =>
      write.cue(cue, {
        selectedMixerOutputNumber: output,
        mixer: { ...cue.mixer, selectedOutput: output },
      }),
    );
  });

  return {
    element,
    draw(route, isSelected) {
      // The fader gets its number directly, while the name and the boxes draw themselves from the
      // outputs and the cue being edited.
      fader.valueAsNumber = route.gainDb;
      fader.ariaLabel = `${outputs.nameOf(output)} dB`;
      for (const draw of [drawName, drawDb, ...drawSources]) draw();
      // The mark follows the trim that results from the route, so it needs no field of its own in
      // the cue.
      element.classList.toggle('is-muted', getRouteTrim(route) === 0);
      element.classList.toggle('is-selected', isSelected);
    },
    showLevel: (level) => showLevel(meter, level),
  };
}
