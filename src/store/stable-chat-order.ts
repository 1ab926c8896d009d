import { useState } from 'react';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from './conversation-list-store';

/**
 * Returns the chats as they were when the list was first complete. For pickers: a new message must not move
 * another chat or contact under the user's finger.
 */
export function useInitialChats(): LocalConversationRecord[] {
  const chats = useConversationListStore((state) => state.conversations);
  const isComplete = useConversationListStore((state) => state.isComplete);
  const [initialChats, setInitialChats] = useState<LocalConversationRecord[] | null>(null);
  if (isComplete && !initialChats) setInitialChats(chats);
  return initialChats ?? chats;
}

/** Returns the current chats, each in its original position. */
export function useChatsInStableOrder(): LocalConversationRecord[] {
  const chats = useConversationListStore((state) => state.conversations);
  const positions = new Map(
    useInitialChats().map(({ conversationId }, position) => [conversationId, position]),
  );
  const getPosition = ({ conversationId }: LocalConversationRecord) =>
    positions.get(conversationId) ?? positions.size;
  return [...chats].sort((a, b) => getPosition(a) - getPosition(b));
}
