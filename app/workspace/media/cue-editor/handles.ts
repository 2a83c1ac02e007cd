import { followDrag, type Way } from '../../../page/pointer-drag';
import type { Cue, CueFields } from '../../show-model';
import type { Editor } from './editor';
import type { EnvelopeCurve } from './envelope';
import { showGainMenu } from './gain-menu';
import type { Markers } from './markers';
import type { Preview } from './preview';
import type { Place, View } from './view';

/** Something on the waveform that can be dragged. */
export interface Grip {
  /** What undo calls the drag. */
  label: string;
  way: Way;
  /** Where its line or its point is. For a line, any height will do. */
  at: Place;
  /**
   * The fields that the cue gets when the grip is dragged to this place; null when the grip is
   * gone.
   */
  move(cue: Cue, place: Place): CueFields | null;
}

interface Parts {
  envelope: EnvelopeCurve;
  markers: Markers;
  preview: Preview;
}

/**
 * The pointer on the waveform. What it drags is heard at once, stays with its cue when GO moves the
 * selection on, and is taken back by one undo.
 */
export function createHandles(editor: Editor, view: View, { envelope, markers, preview }: Parts) {
  const { services, wave } = editor;
  const { show } = services;

  function drag(press: PointerEvent, cue: Cue, grip: Grip): void {
    // A grip stands beside its line, which stays as far from the pointer as it was.
    const line = view.pointOf(grip.at);
    const right = line.clientX - press.clientX;
    const down = line.clientY - press.clientY;
    const move = ({ clientX, clientY }: PointerEvent) => {
      const place = view.placeOf({ clientX: clientX + right, clientY: clientY + down });
      const fields = show.homeOf(cue) ? grip.move(cue, place) : null;
      if (!fields) return letGo();
      const isNews = Object.entries(fields).some(
        ([name, value]) => JSON.stringify(cue[name as keyof Cue]) !== JSON.stringify(value),
      );
      if (!isNews) return;
      show.gesture(press, () => show.edit({ undo: grip.label }, (write) => write.cue(cue, fields)));
    };
    const letGo = followDrag(wave, press, grip.way, { move });
  }

  function gripAt({ target }: Event): { grip: Grip; name: string; isPoint: boolean } | null {
    const element = target instanceof Element && target.closest<HTMLElement>('[data-grip]');
    const cue = editor.cue();
    if (!element || !cue) return null;
    const name = element.dataset.grip ?? '';
    const point = envelope.gripOf(cue, name);
    const grip = point ?? markers.gripOf(cue, name);
    return grip && { grip, name, isPoint: point !== null };
  }

  wave.addEventListener('pointerdown', (event) => {
    const cue = editor.cue();
    if (event.button !== 0 || !cue || isField(event)) return;
    const found = gripAt(event);
    envelope.select(found?.name ?? null);
    if (found) drag(event, cue, found.grip);
    else if (!event.ctrlKey) preview.seekTo(cue, view.placeOf(event).percent);
  });
  wave.addEventListener('contextmenu', (event) => {
    const found = gripAt(event);
    if (!found?.isPoint) return;
    envelope.select(found.name);
    showGainMenu(event, envelope);
  });
  // A press elsewhere takes the selection from the gain point, so that Delete means the cue again.
  document.addEventListener('pointerdown', ({ target }) => {
    const isHere = target instanceof Element && target.closest('#cueEditorWaveform, .popup-menu');
    if (!isHere) envelope.select(null);
  });
}

const isField = ({ target }: Event) => target instanceof HTMLInputElement;
