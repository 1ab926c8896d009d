import { create } from 'zustand';

export type EmojiPanelTab = 'emoji' | 'gif' | 'sticker';

interface EmojiPanelTabState {
  tab: EmojiPanelTab;
  setTab(tab: EmojiPanelTab): void;
}

/** The tab selected in one panel is also selected in the next, wherever it opens. */
export const useEmojiPanelTabStore = create<EmojiPanelTabState>()((set) => ({
  tab: 'emoji',
  setTab: (tab) => set({ tab }),
}));
