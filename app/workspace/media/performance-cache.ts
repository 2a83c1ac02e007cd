/*
 * Keeps values by category and key, each with a size and a count of its uses, and runs delayed
 * jobs by key. One map is both the store and the order of use: storing, reading and marking put an
 * entry at its end, and eviction starts at its front. Entries leave through `#remove`, which
 * spares those in use unless forced, and calls their `dispose`. The result of a job isn't stored
 * here; that is left to the work or its caller.
 */
import type { Clock } from '../../morvane-core/clock';

/**
 * What was worked out of media files and can be worked out again: as much of it as the settings
 * allow, and what was used last the longest.
 */
export class PerformanceCacheManager {
  readonly #entries = new Map<string, Entry>();
  /**
   * Jobs that still wait. One that has begun is no longer here, and can't be cancelled.
   */
  readonly #pending = new Map<string, Job>();
  readonly #enabled: Partial<Record<string, boolean>> = {};
  #maxBytes = DEFAULT_MB * MB;
  #backgroundEnabled = true;
  #running = 0;

  constructor(private readonly clock: Pick<Clock, 'after'>) {}

  /**
   * Without a finite size the limit goes back to 1024 MB; others are held between 128 and 32768,
   * so 0 gives 128. A category that is switched off keeps its entries, and they still count
   * towards the limit.
   */
  configure({ maxCacheSizeMb, enabled, backgroundEnabled }: CacheOptions = {}): CacheStats {
    const size = Number.isFinite(maxCacheSizeMb) ? Number(maxCacheSizeMb) : DEFAULT_MB;
    this.#maxBytes = Math.min(32_768, Math.max(128, size)) * MB;
    Object.assign(this.#enabled, enabled);
    if (backgroundEnabled !== undefined) this.setBackgroundEnabled(backgroundEnabled);
    this.evictIfNeeded();
    return this.stats();
  }

  categoryEnabled(category: string): boolean {
    return this.#enabled[FOLLOWS[category] ?? category] !== false;
  }

  get<Value>(category: string, key: string): Value | undefined {
    if (!this.categoryEnabled(category)) return undefined;
    this.touch(category, key);
    return this.#entries.get(makeKey(category, key))?.value as Value | undefined;
  }

  /**
   * Unlike `get`, this doesn't ask whether the category is on, and doesn't count as a use.
   */
  has(category: string, key: string): boolean {
    return this.#entries.has(makeKey(category, key));
  }

  set<Value>(category: string, key: string, value: Value, how: StoreOptions<Value> = {}): Value {
    if (!this.categoryEnabled(category)) return value;
    // What stood here is disposed of even while in use, and its uses aren't carried over.
    this.remove(category, key, true);
    this.#entries.set(makeKey(category, key), {
      category,
      value,
      sizeBytes: Math.max(0, how.sizeBytes || estimateBytes(value)),
      uses: Math.max(0, how.inUse ?? 0),
      isLeaving: false,
      dispose: () => how.dispose?.(value),
    });
    // The new entry stands last, so it goes only if dropping the unused ones before it isn't
    // enough.
    this.evictIfNeeded();
    return value;
  }

  /** The entries stand in the order of their last use. */
  touch(category: string, key: string): boolean {
    const name = makeKey(category, key);
    const entry = this.#entries.get(name);
    if (!entry) return false;
    // A Map leaves a key that it already has in its old place, so the key must be deleted first.
    this.#entries.delete(name);
    this.#entries.set(name, entry);
    return true;
  }

  /** The entry stays until `releaseInUse`, whatever is cleared. */
  markInUse(category: string, key: string): boolean {
    const entry = this.#entries.get(makeKey(category, key));
    if (entry) entry.uses += 1;
    return this.touch(category, key);
  }

  releaseInUse(category: string, key: string): boolean {
    const entry = this.#entries.get(makeKey(category, key));
    if (!entry) return false;
    entry.uses = Math.max(0, entry.uses - 1);
    if (entry.uses === 0 && entry.isLeaving) this.remove(category, key);
    return true;
  }

  /** Removes an entry. False when it is in use: then it goes as soon as that ends. */
  remove(category: string, key: string, force = false): boolean {
    return this.#remove(makeKey(category, key), force);
  }

  /**
   * Removes all entries, or those of some types. What is in use goes when that ends, unless
   * `force`.
   */
  clear({ types, force = false }: { types?: readonly string[]; force?: boolean } = {}): Cleared {
    // Without `types` all entries are meant; with an empty list, none.
    const found = [...this.#entries].filter(
      ([, { category }]) => types?.includes(category) ?? true,
    );
    const removed = found.filter(([name]) => this.#remove(name, force)).length;
    return { ok: true, removed, deferred: found.length - removed, stats: this.stats() };
  }

  totalBytes(): number {
    return [...this.#entries.values()].reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
  }

  evictIfNeeded(): void {
    let total = this.totalBytes();
    for (const [name, { uses, sizeBytes }] of [...this.#entries]) {
      if (total <= this.#maxBytes) return;
      // `uses` is asked first because `#remove` would mark an entry in use as leaving, and it
      // would go on release even if there were room by then. When all that is left is in use, the
      // total stays above the limit.
      if (uses === 0 && this.#remove(name, false)) total -= sizeBytes;
    }
  }

  /**
   * Whether things may be worked out before they are needed. When not, work that waits is dropped.
   */
  setBackgroundEnabled(enabled: boolean): void {
    this.#backgroundEnabled = enabled;
    if (enabled) return;
    for (const [key, job] of [...this.#pending]) {
      if (job.isRequired) continue;
      // Whoever waits for the job gets `skipped`, not a promise that never settles.
      job.cancel();
      this.#pending.delete(key);
    }
  }

  /** Work that can wait. While some of the same key waits, both get its result. */
  schedule<Result>(
    key: string,
    work: () => Result | Promise<Result>,
    { required = false, delayMs = 0 }: { required?: boolean; delayMs?: number } = {},
  ): Promise<Result | Skipped> {
    if (!required && !this.#backgroundEnabled) return Promise.resolve({ skipped: true });
    const pending = this.#pending.get(key);
    // The work and the delay of the first call count; the `work` of this one is dropped.
    if (pending) return pending.result as Promise<Result | Skipped>;
    let cancel = () => {};
    const result = new Promise<Result | Skipped>((resolve, reject) => {
      const stopWaiting = this.clock.after(Math.max(0, delayMs || 0), () => {
        // From here on, a call with the same key starts a new wait, even while this work runs.
        this.#pending.delete(key);
        this.#run(work).then(resolve, reject);
      });
      cancel = () => {
        stopWaiting();
        resolve({ skipped: true });
      };
    });
    this.#pending.set(key, { result, cancel, isRequired: required });
    return result;
  }

  stats(): CacheStats {
    const byType: CacheStats['byType'] = {};
    for (const { category, sizeBytes } of this.#entries.values()) {
      const { count, bytes } = byType[category] ?? { count: 0, bytes: 0 };
      byType[category] = { count: count + 1, bytes: bytes + sizeBytes };
    }
    return {
      entries: this.#entries.size,
      totalBytes: this.totalBytes(),
      maxBytes: this.#maxBytes,
      byType,
      jobs: { pending: this.#pending.size, running: this.#running },
    };
  }

  #remove(name: string, force: boolean): boolean {
    const entry = this.#entries.get(name);
    if (!entry) return false;
    if (entry.uses > 0 && !force) {
      entry.isLeaving = true;
      return false;
    }
    // Deleted before `dispose`, so that one which calls back into the cache can't be run twice. If
    // it throws, the entry is gone all the same, and a clear or an eviction goes on with the next.
    this.#entries.delete(name);
    try {
      entry.dispose();
    } catch (error) {
      console.warn(`What belongs to ${name} could not be given back:`, error);
    }
    return true;
  }

  async #run<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    this.#running += 1;
    try {
      // Without `await`, the job would stop being counted as running before its promise had
      // settled.
      return await work();
    } finally {
      this.#running -= 1;
    }
  }
}

export interface CacheOptions {
  maxCacheSizeMb?: number;
  /** Which categories are kept. Those that aren't named stay as they are. */
  enabled?: Readonly<Record<string, boolean>>;
  backgroundEnabled?: boolean;
}

export interface CacheStats {
  entries: number;
  totalBytes: number;
  maxBytes: number;
  byType: Record<string, { count: number; bytes: number }>;
  jobs: { pending: number; running: number };
}

interface StoreOptions<Value> {
  sizeBytes?: number;
  inUse?: number;
  dispose?: (value: Value) => void;
}

interface Cleared {
  ok: true;
  removed: number;
  deferred: number;
  stats: CacheStats;
}

interface Skipped {
  skipped: true;
}

interface Entry {
  category: string;
  value: unknown;
  sizeBytes: number;
  uses: number;
  /**
   * Set when somebody wanted to remove the entry while it was in use; `releaseInUse` then does it.
   */
  isLeaving: boolean;
  dispose(): void;
}

interface Job {
  result: Promise<unknown>;
  isRequired: boolean;
  cancel(): void;
}

const MB = 1024 * 1024;
const DEFAULT_MB = 1024;
/**
 * The switch of the category on the right decides for the one on the left, whose own is ignored.
 */
const FOLLOWS: Readonly<Record<string, string>> = {
  mediaProbe: 'video',
  audioAnalysis: 'waveform',
};

const makeKey = (category: string, key: string) => `${category}::${key}`;

/**
 * A rough size: 'abc' counts 6 bytes, an object twice the length of its JSON. What JSON can't
 * write, such as an object that contains itself, counts 1024.
 */
function estimateBytes(value: unknown): number {
  if (value === undefined || value === null) return 0;
  if (typeof value === 'string') return 2 * value.length;
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return value.byteLength;
  if (value instanceof Blob) return value.size;
  try {
    return 2 * JSON.stringify(value).length;
  } catch {
    return 1024;
  }
}
