import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useChatRowMenu } from '@/features/chat-actions/use-chat-row-menu';
import { spaceIdOf } from '@/model/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { useSpacesStore } from '@/store/spaces-store';
import { useGoBack } from '@/ui/back-button';
import { useEscapeKey } from '@/ui/back-press';
import { useWidePaneStore } from '@/ui/wide-layout';
import { openChatFromList } from './open-chat-from-list';

interface FolderOptions {
  /** Displayed over the chat list of a wide window instead of on its own route. */
  embedded: boolean;
  listChats(): Promise<LocalConversationRecord[]>;
  /** Refreshes the folder's data when it becomes visible. */
  refresh?: () => Promise<unknown>;
  /** Reloads the folder when it changes. */
  version?: unknown;
}

/** Returns the chats of a folder in the active space. */
export function useFolder({ embedded, listChats, refresh, version }: FolderOptions) {
  const goBack = useGoBack();
  const menu = useChatRowMenu();
  const spaceId = useSpacesStore((state) => state.activeSpaceId);
  const [chats, setChats] = useState<LocalConversationRecord[] | null>(null);
  const [failed, setFailed] = useState(false);

  const latestLoad = useRef(0);
  const load = useCallback(async () => {
    const loadId = ++latestLoad.current;
    const all = await listChats().catch(() => null);
    // Superseded by a newer load, for example of another space.
    if (loadId !== latestLoad.current) return;
    if (all) setChats(all.filter((chat) => spaceIdOf(chat) === spaceId));
    setFailed(all === null);
  }, [spaceId, listChats]);

  useFocusEffect(
    useCallback(() => {
      void load();
      if (refresh) void refresh().then(load);
    }, [load, refresh]),
  );
  // A menu action may have removed a chat from the folder.
  const isMenuOpen = menu.target !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version must trigger a reload
  useEffect(() => {
    if (!isMenuOpen) void load();
  }, [isMenuOpen, load, version]);

  const close = () => (embedded ? useWidePaneStore.getState().setListFolder(null) : goBack());
  const chatId = useWidePaneStore((state) => state.chatId);
  const [initialChatId] = useState(chatId);
  // Escape first closes a chat that was opened from the folder.
  useEscapeKey(embedded && (!chatId || chatId === initialChatId), close, /* keepsLayout */ false);

  return {
    chats,
    failed,
    menu,
    close,
    openChat: (chat: LocalConversationRecord) => openChatFromList(chat.conversationId, embedded),
    selectedChatId: chatId,
  };
}
