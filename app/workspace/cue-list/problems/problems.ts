import { midiProfiles } from '../../../morvane-core/settings/midi-profiles';
import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import { type Cue, type CueList, isEmptyGroup } from '../../show-model';
import type { CueListView } from '..';
import { watchMidiOutputs } from './midi-outputs';
import { createProblemsPanel } from './panel';
import { createTargetFaults } from './target-fault';
import { type CueWarning, dependsOnOthers, findCueWarnings } from './warnings';
import { watchCueFiles } from './watch-files';

/** What is wrong with the cues: for the table, the tabs, the status bar and the list of problems. */
export interface Problems
  extends Pick<CueListView, 'getCueValidationWarnings' | 'showCueProblemsPanel'> {
  /** How many cues of the list had problems when they were counted last. */
  countIn(list: CueList): number;
  /** Looks at every cue again: devices or settings have changed. */
  checkAgain(): void;
}

/** `onCount` is called when another list has problems than before. */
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
  onCount: () => void,
): Problems {
  const { show, settings, mixer } = services;
  /**
   * The warnings of each cue that was checked. An edit only has its own cue checked again, since a
   * list may hold thousands. Those that depend on other cues aren't kept.
   */
  let found = new WeakMap<Cue, readonly CueWarning[]>();
  const checkAll = () => services.cueList.checkAgain();
  const isFileMissing = watchCueFiles(services, checkAll);
  const getMidiOutputs = watchMidiOutputs(services, checkAll);
  const getTargetFault = createTargetFaults(services, getCueValidationWarnings);
  const panel = createProblemsPanel(services, getCueValidationWarnings);

  function getCueValidationWarnings(cue: Cue): readonly CueWarning[] {
    const known = found.get(cue);
    if (known) return known;
    const warnings = findCueWarnings(cue, {
      networkProfiles: settings.document.network.profiles,
      midiProfiles: midiProfiles(settings.document.control.midi),
      midiOutputs: getMidiOutputs(),
      isFileMissing,
      isUnreadable: (cue) => services.media.isUnreadable(cue),
      isMute: (cue) => services.media.isMute(cue),
      // A silent film needs no sound device.
      getCueAudioRoutingHealth: (cue) =>
        services.media.resolveCueEmbeddedAudioState(cue) === false
          ? ''
          : mixer.getCueAudioRoutingHealth(cue),
      getFilmFault: (cue) => services.video.getFilmFault(cue),
      isEmptyGroup: (cue) => isEmptyGroup(cue, show.homeOf(cue)?.cues ?? []),
      getHotKeyFault: (cue) => services.control.getHotKeyFault(cue),
      getTargetFault,
      getStandInOutput: (cue) => services.video.getStandInOutput(cue),
      getMissingDisplay: (cue) => services.video.getMissingDisplay(cue),
      getOutputWithoutZone: (cue) => services.video.getOutputWithoutZone(cue),
    });
    if (!dependsOnOthers(cue)) found.set(cue, warnings);
    return warnings;
  }

  const counter = findElement('statusCueProblems');
  const number = findElement('statusCueProblemCount');
  let counts: ReadonlyMap<CueList, number> = new Map();
  const countSoon = oncePerFrame(services.clock, () => {
    const before = counts;
    const isFaulty = (cue: Cue) => getCueValidationWarnings(cue).length > 0;
    counts = new Map(show.lists.map((list) => [list, list.cues.filter(isFaulty).length]));
    const faulty = [...counts.values()].reduce((sum, count) => sum + count, 0);
    counter.hidden = faulty === 0;
    counter.classList.toggle('has-problems', faulty > 0);
    number.textContent = String(faulty);
    if (show.lists.some((list) => counts.get(list) !== before.get(list))) onCount();
  });
  counter.addEventListener('click', panel.show);

  show.onChange((changes) => {
    for (const change of changes) if (change.what === 'cue') found.delete(change.cue);
    if (changes.some(({ what }) => ['cue', 'rows', 'lists'].includes(what))) countSoon();
  });
  countSoon();

  return {
    getCueValidationWarnings,
    showCueProblemsPanel: panel.show,
    countIn: (list) => counts.get(list) ?? 0,
    checkAgain() {
      found = new WeakMap();
      countSoon();
      panel.refresh();
    },
  };
}
