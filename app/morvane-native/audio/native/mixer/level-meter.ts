import { framesOf } from './rate';

const SLOTS = 5;
const SLOT_FRAMES = framesOf(10);

/** How loud one output was in the last 50 ms. */
export class LevelMeter {
  #peaks = new Float64Array(SLOTS);
  #energies = new Float64Array(SLOTS);
  #slot = 0;
  #filled = 0;

  hear(samples: Float32Array | Float64Array, count: number): void {
    for (let from = 0; from < count; ) {
      const to = Math.min(count, from + SLOT_FRAMES - this.#filled);
      let peak = this.#peaks[this.#slot] as number;
      let energy = this.#energies[this.#slot] as number;
      for (let i = from; i < to; i += 1) {
        const sample = samples[i] as number;
        const size = sample < 0 ? -sample : sample;
        if (size > peak) peak = size;
        energy += sample * sample;
      }
      this.#peaks[this.#slot] = peak;
      this.#energies[this.#slot] = energy;
      this.#filled += to - from;
      from = to;
      if (this.#filled === SLOT_FRAMES) this.#nextSlot();
    }
  }

  get peak(): number {
    return this.#peaks.reduce((peak, slot) => Math.max(peak, slot), 0);
  }

  get rms(): number {
    const energy = this.#energies.reduce((sum, slot) => sum + slot, 0);
    return Math.sqrt(energy / (SLOTS * SLOT_FRAMES));
  }

  #nextSlot(): void {
    this.#slot = (this.#slot + 1) % SLOTS;
    this.#peaks[this.#slot] = 0;
    this.#energies[this.#slot] = 0;
    this.#filled = 0;
  }
}
