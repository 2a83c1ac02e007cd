import { midiProfiles } from '../../../morvane-core/settings/midi-profiles';
import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import { type Cue, isControlCue, isEmptyGroup, isGroupCue } from '../../show-model';
import type { CueListView } from '..';
import { watchCueFiles } from './missing-files';
import { createProblemsPanel } from './panel';
import { type CueWarning, findCueWarnings } from './warnings';

/** What is wrong with the cues: for the table, the status bar and the list of problems. */
export interface Problems
  extends Pick<CueListView, 'getCueValidationWarnings' | 'showCueProblemsPanel'> {
  /** Looks at every cue again: devices or settings have changed. */
  checkAgain(): void;
}

export function createProblems(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'settings'
    | 'show'
    | 'mixer'
    | 'playback'
    | 'media'
    | 'video'
    | 'control'
    | 'cueList'
    | 'inspector'
  >,
): Problems {
  const { show, settings, mixer, playback } = services;
  /**
   * The warnings of each cue that was checked. An edit only has its own cue checked again, since a
   * list may hold thousands. Control cues and groups aren't kept: theirs depend on other cues.
   */
  let found = new WeakMap<Cue, readonly CueWarning[]>();
  const isFileMissing = watchCueFiles(services, () => services.cueList.checkAgain());
  const panel = createProblemsPanel(services, getCueValidationWarnings);

  function getCueValidationWarnings(cue: Cue): readonly CueWarning[] {
    const known = found.get(cue);
    if (known) return known;
    const warnings = findCueWarnings(cue, {
      networkProfiles: settings.document.network.profiles,
      midiProfiles: midiProfiles(settings.document.control.midi),
      isFileMissing,
      isUnreadable: (cue) => services.media.isUnreadable(cue),
      isMute: (cue) => services.media.isMute(cue),
      // A silent film needs no sound device.
      getCueAudioRoutingHealth: (cue) =>
        services.media.resolveCueEmbeddedAudioState(cue) === false
          ? ''
          : mixer.getCueAudioRoutingHealth(cue),
      getUnshownFormat: (cue) => services.video.getUnshownFormat(cue),
      isEmptyGroup: (cue) => isEmptyGroup(cue, show.homeOf(cue)?.cues ?? []),
      getTargetFault: (cue) =>
        playback.resolveActionTarget(cue).status === 'ok'
          ? ''
          : `Action: ${playback.getCueListActionDisplay(cue)}`,
      getMissingDisplay: (cue) => services.video.getMissingDisplay(cue),
      getOutputWithoutZone: (cue) => services.video.getOutputWithoutZone(cue),
    });
    if (!isControlCue(cue) && !isGroupCue(cue)) found.set(cue, warnings);
    return warnings;
  }

  const counter = findElement('statusCueProblems');
  const number = findElement('statusCueProblemCount');
  const count = oncePerFrame(services.clock, () => {
    let problems = 0;
    for (const cue of show.visible.cues) problems += getCueValidationWarnings(cue).length;
    counter.hidden = problems === 0;
    counter.classList.toggle('has-problems', problems > 0);
    number.textContent = String(problems);
  });
  counter.addEventListener('click', panel.show);

  show.onChange((changes) => {
    for (const change of changes) if (change.what === 'cue') found.delete(change.cue);
    if (changes.some(({ what }) => ['cue', 'rows', 'lists'].includes(what))) count();
  });
  count();

  return {
    getCueValidationWarnings,
    showCueProblemsPanel: panel.show,
    checkAgain() {
      found = new WeakMap();
      count();
      panel.refresh();
    },
  };
}
