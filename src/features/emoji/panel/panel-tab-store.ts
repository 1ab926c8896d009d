import { create } from 'zustand';

export type EmojiPanelTab = 'emoji' | 'gif' | 'sticker';

interface EmojiPanelTabState {
  tab: EmojiPanelTab;
  setTab(tab: EmojiPanelTab): void;
}

/** The tab pressed in one panel is the tab of the next, wherever it opens. */
export const useEmojiPanelTabStore = create<EmojiPanelTabState>()((set) => ({
  tab: 'emoji',
  setTab: (tab) => set({ tab }),
}));
