import type { PageLoad } from '../bridge/operations';

/** What pages have started, each by its key, so that it can end with its page. */
export interface PageHoldings<Key> {
  /** From now on the key is this page's, whoever had it before. */
  take(page: PageLoad, key: Key): void;
  /** What the key stands for has ended already. */
  forget(key: Key): void;
  /** Ends everything that the page has. */
  end(page: PageLoad): void;
  readonly size: number;
}

export function createPageHoldings<Key>(end: (key: Key) => void): PageHoldings<Key> {
  const holders = new Map<Key, PageLoad['id']>();
  return {
    take: (page, key) => void holders.set(key, page.id),
    forget: (key) => void holders.delete(key),
    end(page) {
      for (const [key, holder] of [...holders]) {
        if (holder !== page.id) continue;
        holders.delete(key);
        end(key);
      }
    },
    get size() {
      return holders.size;
    },
  };
}
