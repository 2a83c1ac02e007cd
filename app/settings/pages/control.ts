/*
 * Builds the settings page for OSC, timecode, MIDI and external triggers. Most fields come from
 * `setting`, which is given a settings path and a label, while the MIDI part is a helper object
 * whose `show` and `duplicate` serve as the page's own and whose drawing sits between the other
 * sections.
 */
import { html } from 'lit-html';
import { createMidiProfiles } from '../midi-profiles';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';

export function createControlPage(
  needs: Pick<PageNeeds, 'bridge' | 'clock' | 'copy' | 'setting' | 'redraw'>,
): SettingsPage {
  const { setting } = needs;
  // Made once per page, so that `show`, `duplicate` and `draw` share one helper. Made inside
  // `draw`, it would be a new one at each redraw.
  const midi = createMidiProfiles(needs);
  return {
    title: 'Control',
    topic: 'OSC / MIDI / Timecode',
    about: 'Show-control protocols, sync, remote operation, and external triggers.',
    show: midi.show,
    duplicate: midi.duplicate,
    draw: () => html`<div class="columns">
      ${section(
        'OSC',
        setting('control.osc.enabled', 'Enable OSC control'),
        setting('control.osc.receive', 'Receive OSC commands'),
        setting('control.osc.send', 'Send OSC feedback'),
      )}
      ${section(
        'Timecode',
        setting('control.timecode.enabled', 'Enable timecode system'),
        setting('control.timecode.send', 'Send Timecode'),
        setting('control.timecode.source', 'Source'),
        setting('control.timecode.frameRate', 'Frame Rate'),
      )}
      ${midi.draw()}
      ${section(
        'External Triggers — OSC / MIDI / Timecode',
        setting('control.remote.enabled', 'Enable remote control'),
        setting('control.remote.mode', 'Remote Mode'),
        setting('control.externalTriggers.enabled', 'Enable external triggers'),
      )}
    </div>`,
  };
}
