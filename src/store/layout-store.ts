import { create } from 'zustand';
import { createAccountStore } from '@/core/account-store';
import { unlessUnsaved } from './unsaved-work';

/** Settings pages as the profile lists them. In a wide window they stand in the right pane. */
export const WIDE_PAGES = [
  'account',
  'devices',
  'storage',
  'notifications',
  'spaces',
  'security',
  'privacy',
  'secretaries',
  'parental',
  'appearance',
] as const;
export type WidePageId = (typeof WIDE_PAGES)[number];

/** The parameters with which the join route was opened. */
export interface JoinPreview {
  chatId: string;
  [param: string]: string | undefined;
}

export type ListFolder = 'archived' | 'secret';

interface WidePaneState {
  /** At most one of `chatId`, `joinPreview` and `page` is set. */
  chatId: string | null;
  /** Drawn out of sight: it will probably be the next one. */
  pressedChatId: string | null;
  /** The message at which the chat opens. */
  targetMessageId: string | null;
  /** Rises with every choice: the same message may be gone to again. */
  choices: number;
  startInSearch: boolean;
  /** Closing the chat leads back to the feed. */
  fromFeed: boolean;
  joinPreview: JoinPreview | null;
  page: WidePageId | null;
  /** Lies over the chat list, so it does not depend on what the pane shows. */
  listFolder: ListFolder | null;

  select(
    chatId: string,
    targetMessageId?: string | null,
    way?: { startInSearch?: boolean; fromFeed?: boolean },
  ): void;
  press(chatId: string | null): void;
  openJoinPreview(preview: JoinPreview): void;
  openPage(page: WidePageId): void;
  closePage(): void;
  clear(): void;
  setListFolder(folder: ListFolder | null): void;
}

const EMPTY_PANE = {
  chatId: null,
  pressedChatId: null,
  targetMessageId: null,
  startInSearch: false,
  fromFeed: false,
  joinPreview: null,
  page: null,
};

/** What stands beside the chat list on a wide window. */
export const useWidePaneStore = createAccountStore<WidePaneState>((set, get) => {
  const replaceChat = (place: Partial<WidePaneState>) =>
    unlessUnsaved(() => set({ ...EMPTY_PANE, ...place }));
  return {
    ...EMPTY_PANE,
    choices: 0,
    listFolder: null,

    select: (chatId, targetMessageId = null, way = {}) => {
      const place = { ...way, chatId, targetMessageId, choices: get().choices + 1 };
      // Another place in the same chat, unless its search begins or ends: that draws it anew.
      const stays = get().chatId === chatId && get().startInSearch === Boolean(way.startInSearch);
      if (stays) set({ ...EMPTY_PANE, ...place });
      else replaceChat(place);
    },
    press: (pressedChatId) => set({ pressedChatId }),
    openJoinPreview: (joinPreview) => replaceChat({ joinPreview }),
    openPage: (page) => replaceChat({ page }),
    closePage: () => set({ page: null }),
    clear: () => set(EMPTY_PANE),
    setListFolder: (listFolder) => set({ listFolder }),
  };
});

interface WideListWidthState {
  width: number | null;
  hydrate(): void;
  setWidth(width: number): void;
}

/** A chat-list width chosen by hand; nothing offers that choice yet, so the proportional width stands. */
export const useWideListWidthStore = create<WideListWidthState>()((set) => ({
  width: null,
  hydrate: () => set({ width: null }),
  setWidth: (width) => set({ width }),
}));
