import { html } from 'lit-html';
import type { SettingsPage } from '../settings-page';

/** Not built yet: only its title. */
export function createVideoPage(): SettingsPage {
  return {
    title: 'Video',
    topic: 'Outputs',
    about: 'Display output profiles, masks, and Tavolen test pattern setup.',
    draw: () => html``,
  };
}
