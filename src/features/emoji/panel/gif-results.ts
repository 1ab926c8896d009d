import { createStore } from 'zustand/vanilla';
import { fetchGifs } from '@/api/gifs-api';
import type { GifResult } from '@/model/types/stickers';

interface GifResults {
  query: string;
  gifs: GifResult[];
  /** Cursor for the next page. */
  next: string | null;
  isLoading: boolean;
  hasFailed: boolean;
}

/** GIFs for a search, page by page, or popular ones without a query. Only the latest request counts. */
export function createGifResults() {
  const store = createStore<GifResults>()(() => ({
    query: '',
    gifs: [],
    next: null,
    isLoading: true,
    hasFailed: false,
  }));
  let lastRequest = 0;

  async function fetchPage(cursor: string | null) {
    lastRequest += 1;
    const request = lastRequest;
    store.setState({ isLoading: true, hasFailed: false });
    try {
      const page = await fetchGifs(store.getState().query, cursor);
      if (request !== lastRequest) return;
      store.setState(({ gifs }) => ({
        gifs: cursor ? appendNew(gifs, page.results) : page.results,
        next: page.next ?? null,
        isLoading: false,
      }));
    } catch {
      if (request === lastRequest) store.setState({ isLoading: false, hasFailed: true });
    }
  }

  return {
    store,
    search(query: string) {
      store.setState({ query, gifs: [], next: null });
      return fetchPage(null);
    },
    loadMore() {
      const { next, isLoading, hasFailed } = store.getState();
      if (next && !isLoading && !hasFailed) void fetchPage(next);
    },
    retry() {
      const { gifs, next } = store.getState();
      void fetchPage(gifs.length > 0 ? next : null);
    },
  };
}

/** Returns the same array if nothing is new, because a short list requests more whenever it changes. */
function appendNew(gifs: GifResult[], newGifs: GifResult[]): GifResult[] {
  const knownIds = new Set(gifs.map(({ id }) => id));
  const added = newGifs.filter(({ id }) => !knownIds.has(id));
  return added.length > 0 ? [...gifs, ...added] : gifs;
}
