/*
 * Draws the cache, graphics and processing preferences, along with a button that clears the cache.
 * Two pieces of state live beside the settings: what the button says, and whether a restart badge
 * is visible. The button runs through a short cycle of ready, working, result and ready again,
 * with a redraw at each step.
 */
import { html } from 'lit-html';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';

type ClearButton = { text: string; disabled: boolean };

/**
 * Serves as the starting state and as the one the button returns to.
 */
const READY: ClearButton = { text: 'Clear Cache', disabled: false };

export function createPerformancePage({
  bridge,
  clock,
  setting,
  redraw,
}: Pick<PageNeeds, 'bridge' | 'clock' | 'setting' | 'redraw'>): SettingsPage {
  let needsRestart = false;
  let clearButton = READY;

  function showOnButton(button: ClearButton): void {
    clearButton = button;
    redraw();
  }

  async function clearCache(): Promise<void> {
    // Disabled before the request goes out and until the result has been displayed, so a second
    // click can't start another clearing meanwhile.
    showOnButton({ text: READY.text, disabled: true });
    const { ok } = await bridge.clearPerformanceCache();
    showOnButton({ text: ok ? 'Cache Cleared' : 'Clear Failed', disabled: true });
    // The result stays readable for 1.2 seconds, or 1.4 after a failure, before the button can be
    // used again.
    clock.after(ok ? 1200 : 1400, () => showOnButton(READY));
  }

  function askForRestart(): void {
    // Called when GPU acceleration or hardware decoding changes. It isn't taken back if the
    // operator restores the old value; the next `show` resets it.
    needsRestart = true;
  }

  return {
    title: 'Performance',
    topic: 'Cache / GPU',
    about: 'Cache, memory, graphics, and processing preferences.',

    show() {
      needsRestart = false;
    },

    draw: () => html`<div class="columns">
      ${section(
        'Cache',
        setting('performance.cache.waveformCache', 'Waveform Cache'),
        setting('performance.cache.videoCache', 'Video Cache'),
        setting('performance.cache.thumbnailCache', 'Thumbnail Cache'),
        setting('performance.cache.maxCacheSizeMb', 'Max Cache Size', {
          unit: 'MB',
          step: 128,
        }),
        html`<button type="button" ?disabled=${clearButton.disabled} @click=${clearCache}>
          ${clearButton.text}
        </button>`,
      )}
      ${section(
        'Graphics / Processing',
        setting('performance.graphics.gpuAcceleration', 'GPU Acceleration', {
          changed: askForRestart,
        }),
        setting('performance.graphics.hardwareDecoding', 'Hardware Decoding', {
          changed: askForRestart,
        }),
        setting('performance.processing.backgroundProcessing', 'Background Processing'),
        html`<p class="badge badge-wait" ?hidden=${!needsRestart}>Restart required</p>`,
      )}
    </div>`,
  };
}
