import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { Analyses } from '..';
import { createEnvelopeCurve, type EnvelopeCurve } from './envelope';
import { bindFields } from './fields';
import { createHandles } from './handles';
import { createMarkers } from './markers';
import { createPreview, type Preview } from './preview';
import { createView, type View } from './view';

export type EditorNeeds = Needs<
  | 'clock'
  | 'show'
  | 'playback'
  | 'transport'
  | 'mixer'
  | 'inspector'
  | 'workspaceWindow'
  | 'editInProgress'
  | 'log'
>;

/** What the parts of the editor know of each other. */
export interface Editor {
  readonly services: EditorNeeds;
  readonly analyses: Analyses;
  readonly wave: HTMLElement;
  /** The cue of the edit in progress, else the selected one. */
  cue(): Cue | null;
  /** Whether the operator can see the editor. */
  isShown(): boolean;
  /** Draws all of the editor with the next frame. */
  drawSoon(): void;
}

/** Cuts, loops and levels the sound of a cue on its waveform. */
export type CueEditor = Pick<EnvelopeCurve, 'deleteSelected'> & Pick<Preview, 'stop'>;

/** Brings the editor to life. It draws when something has changed, and only while it is seen. */
export function bindCueEditor(services: EditorNeeds, analyses: Analyses): CueEditor {
  const { show, inspector, workspaceWindow, editInProgress, playback } = services;
  const wave = findElement('cueEditorWaveform');
  const drawSoon = oncePerFrame(services.clock, draw);
  const editor: Editor = {
    services,
    analyses,
    wave,
    cue: () => editInProgress.cues[0] ?? null,
    isShown: () => inspector.shownTab() === 'time-loops' && workspaceWindow.canEditWorkspace(),
    drawSoon,
  };
  const preview = createPreview(editor);
  const view: View = createView(editor, preview);
  const envelope = createEnvelopeCurve(editor, view, preview);
  const markers = createMarkers(editor, view);
  createHandles(editor, view, { envelope, markers, preview });
  const drawFields = bindFields(editor, { envelope, markers, preview });

  function draw(): void {
    preview.follow();
    if (!editor.isShown()) return;
    const cue = editor.cue();
    view.draw(cue, envelope.topsOf);
    markers.draw(cue);
    envelope.draw(cue);
    drawFields(cue);
  }

  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'file')) drawSoon();
  });
  const showOther = () => {
    envelope.select(null);
    drawSoon();
  };
  editInProgress.onChange(showOther);
  inspector.onTabShown(showOther);
  playback.onChange(drawSoon);
  analyses.onScan(drawSoon);
  new ResizeObserver(drawSoon).observe(wave);
  drawSoon();

  return { deleteSelected: envelope.deleteSelected, stop: preview.stop };
}
