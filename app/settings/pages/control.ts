import { html } from 'lit-html';
import { createMidiProfiles } from '../midi-profiles';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';

const FRAME_RATES = [
  ['23.976', '23.976 fps'],
  ['24', '24 fps'],
  ['25', '25 fps'],
  ['29.97df', '29.97 DF'],
  ['29.97', '29.97 NDF'],
  ['30', '30 fps'],
  ['50', '50 fps'],
  ['59.94', '59.94 fps'],
  ['60', '60 fps'],
] as const;

export function createControlPage(
  needs: Pick<PageNeeds, 'bridge' | 'clock' | 'copy' | 'setting' | 'redraw'>,
): SettingsPage {
  const { setting } = needs;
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
        setting('control.timecode.source', 'Source', {
          choices: [
            ['Internal', 'Internal Generator'],
            ['MTC', 'MTC Input'],
            ['LTC', 'LTC Input'],
          ],
        }),
        setting('control.timecode.frameRate', 'Frame Rate', { choices: FRAME_RATES }),
      )}
      ${midi.draw()}
      ${section(
        'External Triggers — OSC / MIDI / Timecode',
        setting('control.remote.enabled', 'Enable remote control'),
        setting('control.remote.mode', 'Remote Mode', {
          choices: [
            ['Local Only', 'Local Only'],
            ['Read Only', 'Read Only'],
            ['Full Control', 'Full Control'],
          ],
        }),
        setting('control.externalTriggers.enabled', 'Enable external triggers'),
      )}
    </div>`,
  };
}
