import { create } from 'zustand';

interface MediaToastState {
  message: string | null;
  /** Replaces what is on show. */
  show(message: string): void;
  /** For the toast's view, when it has faded out. */
  hide(): void;
}

/** One short notice at the bottom of the window ("saved", "copied"), which goes by itself. */
export const useMediaToastStore = create<MediaToastState>()((set) => ({
  message: null,
  show: (message) => set({ message }),
  hide: () => set({ message: null }),
}));
