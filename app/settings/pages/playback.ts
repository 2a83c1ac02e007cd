/*
 * Draws the preferences for how cues play, follow one another and stop. Each field is made by
 * `setting` from its path and label, which leaves reading and storing the values to that function.
 */
import { html } from 'lit-html';
import { section } from '../section';
import type { PageNeeds, SettingsPage } from '../settings-page';

/**
 * Needs nothing but `setting`: the page has no state, asks the bridge for nothing and therefore
 * has no `show`. A field that depends on fetched data would need `bridge` and `redraw` as well.
 */
export function createPlaybackPage({ setting }: Pick<PageNeeds, 'setting'>): SettingsPage {
  return {
    title: 'Playback',
    topic: 'Settings',
    about: 'Global playback behavior, group mode, and safety rules.',
    draw: () => html`<div class="columns">
      ${section(
        'Playback Behavior',
        setting('playback.defaultPlaybackMode', 'Default Mode'),
        setting('playback.autoContinue', 'Auto continue'),
        setting('playback.stopPreviousCue', 'Stop previous cue when new cue starts'),
        setting('playback.endOfCueAction', 'End of Cue'),
        setting('playback.loopPlaylist', 'Loop playlist'),
        setting('playback.preloadNextCue', 'Preload next cue'),
      )}
      ${section('Group Playback', setting('playback.defaultGroupMode', 'Default Group Mode'))}
      ${section(
        'Safety',
        setting('playback.allowMultipleRunningCues', 'Allow multiple running cues'),
        setting('playback.stopCuesOnProjectClose', 'Stop all cues when closing project', {
          title:
            'Cues stop in any case. Switched off, "New Project" leaves the windows of the video outputs open.',
        }),
      )}
    </div>`,
  };
}
