import { CLICK_PX, followDrag } from '../../page/pointer-drag';

/** The browser draws knobs in this size. */
const KNOB_PX = 16;

/**
 * Lets a click on the knob of a fader change nothing, and a drag keep the knob as far from the pointer
 * as it was. The browser brings its middle under the pointer: a touch made a song 5 dB louder.
 */
export function holdKnob(fader: HTMLInputElement): void {
  fader.addEventListener('pointerdown', (press) => {
    if (press.button !== 0 || press.pointerType !== 'mouse') return;
    const { writingMode, direction } = getComputedStyle(fader);
    const isUpright = writingMode.startsWith('vertical');
    const box = fader.getBoundingClientRect();
    const way = (isUpright ? box.height : box.width) - KNOB_PX;
    /** How far the pointer is along the fader, where louder is more. */
    const placeOf = ({ clientX, clientY }: PointerEvent) => {
      const at = isUpright ? clientY - box.top : clientX - box.left;
      return (direction === 'rtl' ? way + KNOB_PX - at : at) - KNOB_PX / 2;
    };
    const [least, most] = [Number(fader.min), Number(fader.max)];
    const pressedAt = placeOf(press);
    const knobAt = ((fader.valueAsNumber - least) / (most - least)) * way;
    // A press beside the knob brings it there.
    if (way <= 0 || Math.abs(pressedAt - knobAt) > KNOB_PX / 2) return;

    // The browser's own drag would begin.
    press.preventDefault();
    fader.focus();
    /** Where the drag begins: until then a Fade cue may have moved the knob on. */
    let before: number | undefined;
    followDrag(fader, press, isUpright ? 'upright' : 'sideways', {
      move(event) {
        const last = fader.value;
        before ??= fader.valueAsNumber;
        const moved = placeOf(event) - pressedAt;
        // Without the way of a click, so that the level doesn't jump where the drag begins.
        const dragged = Math.sign(moved) * Math.max(0, Math.abs(moved) - CLICK_PX);
        fader.valueAsNumber = before + (dragged / way) * (most - least);
        if (fader.value !== last) fader.dispatchEvent(new Event('input', { bubbles: true }));
      },
      end: () => fader.dispatchEvent(new Event('change', { bubbles: true })),
    });
  });
}
