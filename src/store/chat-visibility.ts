import { useCallback } from 'react';
import { isDecoyMode } from '@/core/current-account';
import { isDecoyConversationId } from '@/session/decoy-data';
import { useConversationListStore } from './conversation-list-store';
import { useHiddenChatsStore } from './hidden-chats-store';

/**
 * Returns whether a chat may be visible now. Everything that names a chat, its members or its messages
 * outside its own list must check this: the hidden folder may be closed, or the decoy chats displayed.
 */
export const isChatVisible = (id: string): boolean =>
  isVisible(id, useHiddenChatsStore.getState().revealed, useConversationListStore.getState().secretIds);

/** Like `isChatVisible`, for components: they re-render when the result changes. */
export function useIsChatVisible(): (id: string) => boolean {
  const revealed = useHiddenChatsStore((state) => state.revealed);
  const secretIds = useConversationListStore((state) => state.secretIds);
  return useCallback((id) => isVisible(id, revealed, secretIds), [revealed, secretIds]);
}

const isVisible = (id: string, revealed: boolean, secretIds: ReadonlySet<string>) =>
  isDecoyMode() ? isDecoyConversationId(id) : revealed || !secretIds.has(id);
