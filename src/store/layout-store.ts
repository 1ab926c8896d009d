import { create } from 'zustand';
import { createAccountStore } from '@/core/account-store';
import { confirmDiscardUnsaved } from './unsaved-work';

/** Settings pages, in the order of the profile. In a wide window they open in the right pane. */
export const SETTINGS_PAGES = [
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
export type WidePageId = (typeof SETTINGS_PAGES)[number];

/** Parameters of the join route. */
export interface JoinPreview {
  chatId: string;
  [param: string]: string | undefined;
}

export type ListFolder = 'archived' | 'secret';

interface WidePaneState {
  /** At most one of `chatId`, `joinPreview` and `page` is set. */
  chatId: string | null;
  /** Rendered off-screen, as it will probably be the next chat. */
  pressedChatId: string | null;
  /** The message at which the chat opens. */
  targetMessageId: string | null;
  /** Incremented by every selection, as the user may go to the same message again. */
  selectionCount: number;
  startInSearch: boolean;
  /** Closing the chat returns to the feed. */
  fromFeed: boolean;
  joinPreview: JoinPreview | null;
  page: WidePageId | null;
  /** Displayed over the chat list, so it does not depend on what the pane shows. */
  listFolder: ListFolder | null;

  select(
    chatId: string,
    targetMessageId?: string | null,
    options?: { startInSearch?: boolean; fromFeed?: boolean },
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

/** What a wide window shows beside the chat list. */
export const useWidePaneStore = createAccountStore<WidePaneState>((set, get) => {
  const replaceChat = (selection: Partial<WidePaneState>) =>
    confirmDiscardUnsaved(() => set({ ...EMPTY_PANE, ...selection }));
  return {
    ...EMPTY_PANE,
    selectionCount: 0,
    listFolder: null,

    select: (chatId, targetMessageId = null, options = {}) => {
      const selection = { ...options, chatId, targetMessageId, selectionCount: get().selectionCount + 1 };
      // Scrolls within the same chat, unless its search starts or ends, which remounts it.
      const isSameView = get().chatId === chatId && !get().startInSearch && !options.startInSearch;
      if (isSameView) set({ ...EMPTY_PANE, ...selection });
      else replaceChat(selection);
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

/** A chat-list width chosen by the user. Nothing offers that yet, so the proportional width applies. */
export const useWideListWidthStore = create<WideListWidthState>()((set) => ({
  width: null,
  hydrate: () => set({ width: null }),
  setWidth: (width) => set({ width }),
}));
