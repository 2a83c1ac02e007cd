import { html } from 'lit-html';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';

export function createPlaybackPage({ setting }: Pick<PageNeeds, 'setting'>): SettingsPage {
  return {
    title: 'Playback',
    topic: 'Settings',
    about: 'Global playback behavior, group mode, and safety rules.',
    draw: () => html`<div class="columns">
      ${section(
        'Playback Behavior',
        setting('playback.defaultPlaybackMode', 'Default Mode', {
          choices: [
            ['play-once', 'Play Once'],
            ['loop', 'Loop'],
            ['manual-stop', 'Manual Stop'],
          ],
        }),
        setting('playback.autoContinue', 'Auto continue'),
        setting('playback.stopPreviousCue', 'Stop previous cue when new cue starts'),
        setting('playback.endOfCueAction', 'End of Cue', {
          choices: [
            ['stop', 'Stop'],
            ['stay-at-end', 'Stay at End'],
            ['rewind', 'Rewind to Start'],
          ],
        }),
        setting('playback.loopPlaylist', 'Loop playlist'),
        setting('playback.preloadNextCue', 'Preload next cue'),
      )}
      ${section(
        'Group Playback',
        setting('playback.defaultGroupMode', 'Default Group Mode', {
          choices: [
            ['all', 'All'],
            ['playlist', 'Playlist'],
            ['random', 'Random'],
          ],
        }),
      )}
      ${section(
        'Safety',
        setting('playback.allowMultipleRunningCues', 'Allow multiple running cues'),
        setting('playback.stopCuesOnProjectClose', 'Stop all cues when closing project'),
      )}
    </div>`,
  };
}
