/** What a pointer does from its press to its end. */
export interface Gesture {
  /** How far the pointer has moved since the press, in pixels of the screen. */
  move(dx: number, dy: number): void;
  /** The pointer was released or cancelled, or what it moves has gone. */
  end(): void;
}

/** Follows one pointer at a time, also outside the window. */
export interface Gestures {
  readonly isRunning: boolean;
  begin(press: PointerEvent, gesture: Gesture): void;
  end(): void;
}

export function createGestures(place: HTMLElement): Gestures {
  let finish: (() => void) | null = null;
  return {
    get isRunning() {
      return finish !== null;
    },
    begin(press, gesture) {
      if (finish) return;
      const events = new AbortController();
      finish = () => {
        finish = null;
        events.abort();
        if (place.hasPointerCapture(press.pointerId)) place.releasePointerCapture(press.pointerId);
        gesture.end();
      };
      const listen = (type: 'pointermove' | 'pointerup' | 'pointercancel' | 'lostpointercapture') =>
        place.addEventListener(
          type,
          (event) => {
            if (event.pointerId !== press.pointerId) return;
            if (type !== 'pointermove') finish?.();
            else gesture.move(event.clientX - press.clientX, event.clientY - press.clientY);
          },
          { signal: events.signal },
        );
      for (const type of [
        'pointermove',
        'pointerup',
        'pointercancel',
        'lostpointercapture',
      ] as const) {
        listen(type);
      }
      place.setPointerCapture(press.pointerId);
    },
    end: () => finish?.(),
  };
}
