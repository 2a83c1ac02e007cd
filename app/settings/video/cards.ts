import { html } from 'lit-html';
import type { VideoMask, VideoZone } from '../../bridge/requests/video';
import type { VideoOutputProfile } from '../../morvane-core/settings/profiles';
import { VIDEO_LIMITS } from '../../morvane-core/video/limits';
import { keepInside, keepZoneInside, withResolution } from '../../morvane-core/video/outputs';
import {
  resetZoneToFullOutput,
  type Size,
  setZoneGeometryMode,
} from '../../morvane-core/video/zone-geometry';
import { parseVideoProfileResolution } from '../../morvane-core/video-routes';
import {
  type Choice,
  checkField,
  choiceField,
  numberField,
  shownField,
  textField,
} from '../fields';
import { selectedVideoDisplayOption, videoDisplayOptionsForOutput } from './display-options';
import type { Displays } from './displays';
import type { MappingEditor } from './editor';
import { selectedOf, withMask, withOutput, withZone } from './mapping';
import { beginDrawing, isBeingDrawn } from './pencil';

/** The properties of what is selected. Each field belongs to the item that it was drawn for. */

const RESOLUTIONS = [
  '1920x1080',
  '2560x1440',
  '3840x2160',
  '3840x1080',
  '1280x720',
  '1920x1200',
].map((size) => [size, size.replace('x', ' × ')] as const);
const REFRESH_RATES = [30, 50, 60, 75, 120, 144].map((rate) => [rate, `${rate} Hz`] as const);
const OPACITIES = [25, 50, 75, 100].map((percent) => [percent, `${percent}%`] as const);
const FIT_MODES = [
  ['fit', 'Fit'],
  ['fill', 'Fill'],
  ['stretch', 'Stretch'],
] as const;
const MODES = [
  ['transform', '▭', 'Transform'],
  ['vertex', '◇', 'Vertex'],
  ['mesh3', '3×3', '3 × 3 Mesh'],
  ['mesh4', '4×4', '4 × 4 Mesh'],
] as const;
const SHAPES = [
  ['rectangle', '□', 'Rectangle'],
  ['ellipse', '◯', 'Ellipse'],
  ['diamond', '◇', 'Diamond'],
  ['star', '☆', 'Star'],
  ['polygon', '✏', 'Pencil'],
] as const;

export function drawVideoConfig(editor: MappingEditor, displays: Displays) {
  const { selected } = editor;
  if (!selected) return html`<section><p>No Output Selected</p></section>`;
  const { output } = selected;
  const size = parseVideoProfileResolution(output.resolution);
  if (selected.type === 'zone') return drawZoneCard(editor, output.id, selected.item, size);
  if (selected.type === 'mask') return drawMaskCard(editor, output.id, selected.item, size);
  return drawOutputCard(editor, output, displays);
}

/** Fields that store each key, and make one step of all until they are left. */
function fieldsOf<Item extends { id: string }>(
  editor: MappingEditor,
  item: Item,
  change: (step: string | null, change: (item: Item) => Item) => void,
) {
  const write =
    <Key extends keyof Item>(key: Key) =>
    (value: Item[Key]) =>
      change(`${item.id} ${String(key)}`, (item) => ({ ...item, [key]: value }));
  return {
    text: (key: keyof Item & 'name', label: string) =>
      textField({
        label,
        value: String(item[key]),
        longest: VIDEO_LIMITS.letters,
        write: (text) => write(key)(text as Item[typeof key]),
        left: editor.end,
      }),
    number: (key: keyof Item, label: string, min = 0) =>
      numberField({
        label,
        value: Math.round(Number(item[key])),
        min,
        write: (number) => write(key)(number as Item[typeof key]),
        left: editor.end,
      }),
    check: (key: keyof Item, label: string) =>
      checkField({
        label,
        value: item[key] === true,
        write: (isOn) => change(null, (item) => ({ ...item, [key]: isOn })),
      }),
    choice: <Key extends keyof Item>(
      key: Key,
      label: string,
      choices: readonly Choice<Item[Key]>[],
    ) =>
      choiceField({
        label,
        value: item[key],
        choices,
        write: (value) => change(null, (item) => ({ ...item, [key]: value })),
      }),
  };
}

function drawZoneCard(editor: MappingEditor, outputId: string, zone: VideoZone, size: Size) {
  const set = (step: string | null, change: (zone: VideoZone) => VideoZone) => {
    const command = (mapping: MappingEditor['mapping']) =>
      withZone(mapping, outputId, zone.id, change);
    if (step === null) editor.run(command);
    else editor.go(step, command);
  };
  const { text, number, check, choice } = fieldsOf(editor, zone, (step, change) =>
    set(step, (zone) => keepZoneInside(change(zone), size)),
  );
  return html`<section class="fields">
    <h2>Zone Configuration</h2>
    <div class="tool-row" role="toolbar" aria-label="Zone geometry mode">
      <span>Mode</span>
      ${MODES.map(([mode, sign, hint]) =>
        toolButton(sign, hint, zone.geometryMode === mode, () =>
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
    ${choice('fitMode', 'Fit Mode', FIT_MODES)}
    ${check('visible', 'Visible')}
  </section>`;
}

function drawMaskCard(editor: MappingEditor, outputId: string, mask: VideoMask, size: Size) {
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
    // It takes the place of what was drawn so far, in the same step.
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
      ${SHAPES.map(([shape, sign, hint]) =>
        toolButton(sign, hint, mask.shape === shape, () => chooseShape(shape)),
      )}
    </div>
  </section>`;
}

function drawOutputCard(editor: MappingEditor, output: VideoOutputProfile, displays: Displays) {
  const { catalog } = displays;
  const options = videoDisplayOptionsForOutput(output, catalog);
  const shown = selectedVideoDisplayOption(output, options);
  const set = (change: (output: VideoOutputProfile) => VideoOutputProfile) =>
    editor.run((mapping) => withOutput(mapping, output.id, change));

  function place(value: string): void {
    const display = options.find((option) => option.value === value);
    if (!display) return;
    const { isConnected, resolution, refreshRate } = display;
    set((output) => {
      const placed = { ...output, display: value };
      return isConnected ? { ...withResolution(placed, resolution), refreshRate } : placed;
    });
  }

  const isReady = output.status === 'Ready';
  return html`<section class="fields stacked">
    <div class="section-head">
      <h2>Configuration</h2>
      <button type="button" ?disabled=${catalog.isScanning} @click=${displays.scan}>${
        catalog.isScanning ? 'Scanning...' : 'Refresh Displays'
      }</button>
    </div>
    ${textField({
      label: 'Profile Name',
      value: output.name,
      longest: VIDEO_LIMITS.letters,
      write: (name) =>
        editor.go(`${output.id} name`, (mapping) =>
          withOutput(mapping, output.id, (output) => ({ ...output, name })),
        ),
      left: editor.end,
    })}
    ${choiceField({
      label: 'Display',
      value: shown?.value ?? '',
      choices: options.map(({ value, label }) => [value, label] as const),
      write: place,
    })}
    ${choiceField({
      label: 'Resolution',
      value: output.resolution,
      choices: RESOLUTIONS,
      write: (resolution) => set((output) => withResolution(output, resolution)),
    })}
    ${choiceField({
      label: 'Refresh Rate',
      value: output.refreshRate,
      choices: REFRESH_RATES,
      write: (refreshRate) => set((output) => ({ ...output, refreshRate })),
    })}
    ${checkField({
      label: 'Fullscreen',
      value: output.fullscreen,
      write: (fullscreen) => set((output) => ({ ...output, fullscreen })),
    })}
    ${shownField(
      'Status',
      html`<span class=${isReady ? 'signal-ready' : 'signal-problem'}>${
        isReady ? '● Connected' : '● Display Not Found'
      }</span>`,
    )}
  </section>`;
}

const toolButton = (sign: string, hint: string, isActive: boolean, act: () => void) => html`<button
  type="button"
  title=${hint}
  aria-label=${hint}
  aria-pressed=${isActive}
  @click=${act}
>${sign}</button>`;
