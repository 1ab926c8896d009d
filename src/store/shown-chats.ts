import { useCallback } from 'react';
import { isDecoyMode } from '@/core/this-account';
import { isDecoyConversationId } from '@/session/decoy-data';
import { useConversationListStore } from './conversation-list-store';
import { useHiddenChatsStore } from './hidden-chats-store';

/**
 * May this chat be seen now? Whatever names a chat, its people or its messages outside its own list asks here: the
 * hidden folder is closed, or the decoy PIN has opened the made-up chats.
 */
export const isShownChat = (id: string): boolean =>
  isShown(id, useHiddenChatsStore.getState().revealed, useConversationListStore.getState().secretIds);

/** The same question for what is drawn: another answer draws it anew. */
export function useShownChats(): (id: string) => boolean {
  const revealed = useHiddenChatsStore((state) => state.revealed);
  const secretIds = useConversationListStore((state) => state.secretIds);
  return useCallback((id) => isShown(id, revealed, secretIds), [revealed, secretIds]);
}

const isShown = (id: string, revealed: boolean, secretIds: ReadonlySet<string>) =>
  isDecoyMode() ? isDecoyConversationId(id) : revealed || !secretIds.has(id);
