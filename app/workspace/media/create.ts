/*
 * Puts the media service together from caches, analyses, cue files and the two editors. The parts
 * without a view are made at once, the editors when bindEditors is called. The members of the
 * parts are spread into one object, so a name that two of them share would go to the later one.
 */
import type { Needs } from '../services';
import type { Media } from '.';
import { createCaches } from './caches';
import { bindCueEditor, type CueEditor } from './cue-editor/editor';
import { createCueFiles } from './cue-files';
import { resolveCueEmbeddedAudioState } from './embedded-audio';
import { bindSequencePanel, type SequencePanel } from './sequence/panel';
import { getCueAudioSrc, getCueVideoOutputSrc } from './sources';
import { createAnalyses } from './waveforms/analyses';
import { createCountedLength } from './waveforms/counted-length';

export function createMedia(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'settings'
    | 'show'
    | 'playback'
    | 'transport'
    | 'mixer'
    | 'control'
    | 'cueList'
    | 'inspector'
    | 'workspaceWindow'
    | 'editInProgress'
    | 'log'
  >,
): Media {
  const caches = createCaches(services);
  // The files need the analyses, which need this callback, which needs the files. The arrow
  // function breaks the circle, but it must not run before files is assigned below.
  const onLength = createCountedLength(services, (cue, file) =>
    files.updateWhenWrittenOver(cue, file),
  );
  const analyses = createAnalyses(services, caches.cache, onLength);
  const files = createCueFiles(services, analyses);
  let cueEditor: CueEditor | null = null;
  let sequence: SequencePanel | null = null;
  return {
    bindEditors() {
      cueEditor = bindCueEditor(services, analyses);
      sequence = bindSequencePanel(services, analyses);
      services.show.onChange((changes) => {
        if (changes.some(({ what }) => what === 'rows' || what === 'lists')) {
          analyses.scheduleProjectWaveformBackgroundScan();
        }
      });
      // The listener hears of later changes; this covers the cues that are already there.
      analyses.scheduleProjectWaveformBackgroundScan();
    },
    // Answers false as long as bindEditors hasn't made the editor.
    deleteSelectedGainPoint: () => cueEditor?.deleteSelected() ?? false,
    stopPreview: () => cueEditor?.stop(),

    getCueAudioSrc,
    getCueVideoOutputSrc,
    resolveCueEmbeddedAudioState,
    ...analyses,
    ...caches,
    ...files,

    updateSequencePlayheadFromRunningGroup: () =>
      sequence?.updateSequencePlayheadFromRunningGroup(),
  };
}
