import { createAccountStore } from '@/core/account-store';
import type { SharedMediaEntry } from '@/model/types/groups';

interface SharedMediaSelectionState {
  /** By key, in the order of selection. While any are selected, a tap selects. */
  selected: ReadonlyMap<string, SharedMediaEntry>;
  menu: { item: SharedMediaEntry; x: number; y: number } | null;
  /** Incremented whenever the list scrolls. */
  scrollTick: number;
  /** Set by the visible list: removes deleted messages, or single entries, by their keys. */
  removeMessages: ((keys: string[]) => void) | null;
  toggle(entry: SharedMediaEntry): void;
  clear(): void;
}

export const useSharedMediaSelection = createAccountStore<SharedMediaSelectionState>((set, get) => ({
  selected: new Map(),
  menu: null,
  scrollTick: 0,
  removeMessages: null,
  toggle(entry) {
    const selected = new Map(get().selected);
    if (!selected.delete(entry.key)) selected.set(entry.key, entry);
    set({ selected });
  },
  clear: () => set({ selected: new Map(), menu: null }),
}));

export const bumpSharedMediaScroll = () =>
  useSharedMediaSelection.setState(({ scrollTick }) => ({ scrollTick: scrollTick + 1 }));
