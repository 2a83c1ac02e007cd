import type { Needs } from '../services';
import type { Cue } from '../show-model';
import { type Analysis, createAnalysis } from './analysis';
import { type Caches, createCaches } from './caches';
import { bindCueEditor, type CueEditor } from './cue-editor/editor';
import { resolveCueEmbeddedAudioState } from './embedded-audio';
import { bindSequencePanel, type SequencePanel } from './sequence/panel';
import { getCueAudioSrc, getCueVideoOutputSrc } from './sources';
import { type Analyses, createAnalyses } from './waveforms/analyses';
import { createCountedLength } from './waveforms/counted-length';

export type { WaveformScan } from './waveforms/analyses';

/** What is known of the cues' files, and the editors that show it. */
export interface Media extends Analysis, Analyses, Caches {
  /** Brings the editors in the bottom panel to life. */
  bindEditors(): void;
  /** Whether one was selected in the cue editor. */
  deleteSelectedGainPoint(): boolean;

  /** The address at which the page can play the cue's file; null when it has none. */
  getCueAudioSrc(cue: Cue): string | null;
  /** The same for the video outputs, which can't reach what lies only in this page. */
  getCueVideoOutputSrc(cue: Cue): string | null;
  /** Whether there is sound in the cue's file; undefined while nobody knows. */
  resolveCueEmbeddedAudioState(cue: Cue): boolean | undefined;

  /** Moves the playhead of the group that the sequence panel shows. For a steady tick. */
  updateSequencePlayheadFromRunningGroup(): void;
}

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
    | 'editInProgress'
    | 'log'
  >,
): Media {
  const { cache, ...caches } = createCaches(services);
  const analyses = createAnalyses(services, cache, createCountedLength(services));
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
      analyses.scheduleProjectWaveformBackgroundScan();
    },
    deleteSelectedGainPoint: () => cueEditor?.deleteSelected() ?? false,

    getCueAudioSrc,
    getCueVideoOutputSrc,
    resolveCueEmbeddedAudioState,
    ...analyses,
    ...caches,
    ...createAnalysis(services, analyses),

    updateSequencePlayheadFromRunningGroup: () =>
      sequence?.updateSequencePlayheadFromRunningGroup(),
  };
}
