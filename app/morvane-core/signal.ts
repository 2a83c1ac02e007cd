/** Something that happens now and then, and those who want to hear of it. */
export interface Signal<Payload extends unknown[] = []> {
  readonly heard: boolean;
  /** Returns the end of the subscription. */
  on(listener: (...payload: Payload) => void): () => void;
  emit(...payload: Payload): void;
}

export function createSignal<Payload extends unknown[] = []>(): Signal<Payload> {
  const listeners = new Set<(...payload: Payload) => void>();
  return {
    get heard() {
      return listeners.size > 0;
    },
    on(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    emit(...payload) {
      for (const listener of [...listeners]) listener(...payload);
    },
  };
}
