import { html } from 'lit-html';
import type { VideoOutputProfile } from '../../../morvane-core/settings/profiles';
import { REFRESH_RATES } from '../../../morvane-core/settings/video-profiles';
import { VIDEO_LIMITS } from '../../../morvane-core/video/limits';
import { withResolution } from '../../../morvane-core/video/outputs';
import { checkField, choiceField, shownField, textField } from '../../fields';
import { selectedVideoDisplayOption, videoDisplayOptionsForOutput } from '../display-options';
import type { Displays } from '../displays';
import type { MappingEditor } from '../editor';
import { withOutput } from '../mapping';

const RESOLUTIONS = ['1920x1080', '2560x1440', '3840x2160', '3840x1080', '1280x720', '1920x1200'];

/** The editor of one output. */
export function drawOutputCard(
  editor: MappingEditor,
  output: VideoOutputProfile,
  displays: Displays,
) {
  const { catalog } = displays;
  const options = videoDisplayOptionsForOutput(output, catalog);
  const shown = selectedVideoDisplayOption(output, options);
  // A projector may have a size of its own.
  const resolutions = new Set([...RESOLUTIONS, shown?.resolution ?? output.resolution]);
  const set = (change: (output: VideoOutputProfile) => VideoOutputProfile) =>
    editor.run((mapping) => withOutput(mapping, output.id, change));

  function place(value: string): void {
    const display = options.find((option) => option.value === value);
    if (!display) return;
    const { isConnected, resolution, refreshRate } = display;
    // An id that another machine has stored would go before what is chosen here.
    set(({ displayId: _, ...output }) => {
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
      isName: true,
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
      choices: [...resolutions].map((size) => [size, size.replace('x', ' × ')]),
      write: (resolution) => set((output) => withResolution(output, resolution)),
    })}
    ${choiceField({
      label: 'Refresh Rate',
      value: output.refreshRate,
      choices: REFRESH_RATES.map((rate) => [rate, `${rate} Hz`]),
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
