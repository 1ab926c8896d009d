import { createAccountStore } from '@/core/account-store';

interface MediaToastState {
  message: string | null;
  /** Replaces the current message. */
  show(message: string): void;
  /** Called by the toast's view once it has faded out. */
  hide(): void;
}

/** A single short notice at the bottom of the window ("saved", "copied") that disappears automatically. */
export const useMediaToastStore = createAccountStore<MediaToastState>((set) => ({
  message: null,
  show: (message) => set({ message }),
  hide: () => set({ message: null }),
}));
