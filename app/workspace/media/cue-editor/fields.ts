import { findElement } from '../../../page/find-element';
import { type Cue, cueLoopIsEnabled, getDurationSeconds, normalizeData } from '../../show-model';
import type { Editor } from './editor';
import type { EnvelopeCurve } from './envelope';
import type { Markers } from './markers';
import type { Preview } from './preview';
import { formatPointTime } from './viewport';

interface Parts {
  envelope: EnvelopeCurve;
  markers: Markers;
  preview: Preview;
}

/** The buttons and times below the waveform. Returns what draws them. */
export function bindFields(editor: Editor, { envelope, markers, preview }: Parts) {
  const button = (id: IdInHtml, act: (cue: Cue) => void) => {
    const element = findElement(id, HTMLButtonElement);
    element.addEventListener('click', () => {
      const cue = editor.cue();
      if (cue) act(cue);
    });
    return element;
  };
  const play = button('cueEditorPlay', preview.toggle);
  const stop = button('cueEditorStop', preview.stop);
  const gain = button('cueEditorAddGain', envelope.addAtPlayhead);
  const add = button('cueEditorAddMarker', markers.addMarker);
  const clear = button('cueEditorClearMarkers', markers.clearMarkers);
  const outputs = (['In', 'Out', 'Duration', 'MarkerCount'] as const).map((name) =>
    findElement(`cueEditor${name}`),
  );

  return (cue: Cue | null): void => {
    const duration = cue ? getDurationSeconds(cue) : 0;
    const points = normalizeData(cue?.cueEditorMarkers);
    const secondsOf = (percent: number) => (duration * percent) / 100;
    const texts = [
      formatPointTime(secondsOf(points.in)),
      formatPointTime(secondsOf(points.out)),
      formatPointTime(Math.abs(secondsOf(points.out) - secondsOf(points.in))),
      String(points.markers.length),
    ];
    for (const [i, output] of outputs.entries()) {
      if (output.textContent !== texts[i]) output.textContent = texts[i] ?? '';
    }

    const isPlaying = cue !== null && preview.isPlaying(cue);
    const canPlay = cue !== null && preview.canPlay(cue);
    play.textContent = isPlaying ? '⏸' : '▶';
    play.title = play.ariaLabel = isPlaying ? 'Pause preview' : 'Play preview';
    play.disabled = stop.disabled = !canPlay;
    gain.disabled = cue === null;
    add.disabled = clear.disabled = cue === null || cueLoopIsEnabled(cue);
  };
}
