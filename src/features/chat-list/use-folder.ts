import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useChatRowMenu } from '@/features/chat-actions/use-chat-row-menu';
import { spaceIdOf } from '@/model/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { useSpacesStore } from '@/store/spaces-store';
import { useGoBack } from '@/ui/back-button';
import { useWidePaneStore } from '@/ui/wide-layout';
import { openChatFromList } from './open-chat-from-list';

interface FolderOptions {
  /** Over the chat list of a wide window, not on a route of its own. */
  embedded: boolean;
  list(): Promise<LocalConversationRecord[]>;
  /** What the folder brings up to date when it comes into view. */
  refresh?: () => Promise<unknown>;
  /** Another value is a reason to read the folder again. */
  version?: unknown;
}

/** The chats of the active space that were put into a folder. */
export function useFolder({ embedded, list, refresh, version }: FolderOptions) {
  const goBack = useGoBack();
  const menu = useChatRowMenu();
  const spaceId = useSpacesStore((state) => state.activeSpaceId);
  const [chats, setChats] = useState<LocalConversationRecord[] | null>(null);
  const [failed, setFailed] = useState(false);

  const latestLoad = useRef(0);
  const load = useCallback(async () => {
    const turn = ++latestLoad.current;
    const all = await list().catch(() => null);
    // Meanwhile another space was chosen.
    if (turn !== latestLoad.current) return;
    if (all) setChats(all.filter((chat) => spaceIdOf(chat) === spaceId));
    setFailed(all === null);
  }, [spaceId, list]);

  useFocusEffect(
    useCallback(() => {
      void load();
      if (refresh) void refresh().then(load);
    }, [load, refresh]),
  );
  // An action of the menu may have taken a chat out of the folder.
  const menuOpen = menu.target !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version is a reason to read again
  useEffect(() => {
    if (!menuOpen) void load();
  }, [menuOpen, load, version]);

  return {
    chats,
    failed,
    menu,
    close: () => (embedded ? useWidePaneStore.getState().setListFolder(null) : goBack()),
    openChat: (chat: LocalConversationRecord) => openChatFromList(chat.conversationId, embedded),
  };
}
