import { useState } from 'react';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from './conversation-list-store';

/**
 * For lists to choose from: a message that comes meanwhile must not move another chat or person under the finger. The chats
 * as they stood when the list was first whole.
 */
export function useFirstChats(): LocalConversationRecord[] {
  const chats = useConversationListStore((state) => state.conversations);
  const isComplete = useConversationListStore((state) => state.isComplete);
  const [first, setFirst] = useState<LocalConversationRecord[] | null>(null);
  if (isComplete && !first) setFirst(chats);
  return first ?? chats;
}

/** The chats as they are now, each in its first place. */
export function useChatsInPlace(): LocalConversationRecord[] {
  const chats = useConversationListStore((state) => state.conversations);
  const places = new Map(useFirstChats().map(({ conversationId }, place) => [conversationId, place]));
  const placeOf = ({ conversationId }: LocalConversationRecord) => places.get(conversationId) ?? places.size;
  return [...chats].sort((a, b) => placeOf(a) - placeOf(b));
}
