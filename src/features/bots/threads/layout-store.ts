import { create } from 'zustand';
import { documentPath, readText, readTextSync, writeText } from '@/platform/files';

/** A bar above the messages, or a rail to their left. */
export type BotThreadsLayout = 'top' | 'left';

interface BotThreadsLayoutState {
  layout: BotThreadsLayout;
  hydrated: boolean;
  hydrate(): void;
  setLayout(layout: BotThreadsLayout): void;
}

const filePath = () => documentPath('bot-threads-layout.txt');

/** Layout of bot threads, stored per device. */
export const useBotThreadsLayoutStore = create<BotThreadsLayoutState>()((set, get) => {
  /** Keeps a choice made while the file was being read. */
  const applyStored = (storedValue: string | null) => {
    if (!get().hydrated) set({ layout: storedValue?.trim() === 'left' ? 'left' : 'top', hydrated: true });
  };
  return {
    layout: 'top',
    hydrated: false,
    hydrate() {
      if (get().hydrated) return;
      const storedValue = readTextSync(filePath());
      if (storedValue !== null) return applyStored(storedValue);
      // Browsers cannot read files synchronously.
      readText(filePath()).then(applyStored, () => applyStored(null));
    },
    setLayout(layout) {
      set({ layout, hydrated: true });
      writeText(filePath(), layout).catch(() => {}); // the choice then lasts until the app closes
    },
  };
});
