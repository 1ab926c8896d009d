import { create } from 'zustand';
import { documentPath, readText, readTextNow, writeText } from '@/platform/files';

/** A bar over the messages, or a rail at their left. */
export type BotThreadsLayout = 'top' | 'left';

interface BotThreadsLayoutState {
  layout: BotThreadsLayout;
  hydrated: boolean;
  hydrate(): void;
  setLayout(layout: BotThreadsLayout): void;
}

const filePath = () => documentPath('bot-threads-layout.txt');

/** How the threads of bots are shown. It belongs to the device. */
export const useBotThreadsLayoutStore = create<BotThreadsLayoutState>()((set, get) => {
  /** What was chosen while the file was read stays. */
  const take = (word: string | null) => {
    if (!get().hydrated) set({ layout: word?.trim() === 'left' ? 'left' : 'top', hydrated: true });
  };
  return {
    layout: 'top',
    hydrated: false,
    hydrate() {
      if (get().hydrated) return;
      const word = readTextNow(filePath());
      if (word !== null) return take(word);
      // Browsers read no file at once.
      readText(filePath()).then(take, () => take(null));
    },
    setLayout(layout) {
      set({ layout, hydrated: true });
      writeText(filePath(), layout).catch(() => {}); // it lasts as long as the app does
    },
  };
});
