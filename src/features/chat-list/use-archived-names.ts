import { useEffect, useState } from 'react';
import { chatName } from '@/messaging/chat-texts';
import { spaceIdOf } from '@/model/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { useContactsStore } from '@/store/contacts-store';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';

const MAX_NAMES = 8;

export function useArchivedNames(spaceId: string): string {
  const [archived, setArchived] = useState<LocalConversationRecord[]>([]);
  const contacts = useContactsStore((state) => state.contactsById);
  const unread = useConversationListStore((state) => state.archivedUnreadBySpace);
  // biome-ignore lint/correctness/useExhaustiveDependencies: changed unread counts mean that the archive has changed
  useEffect(() => {
    let isCurrent = true;
    listArchivedChats().then(
      (chats) => isCurrent && setArchived(chats.filter((chat) => spaceIdOf(chat) === spaceId)),
      () => {}, // the row works without the names
    );
    return () => {
      isCurrent = false;
    };
  }, [spaceId, unread]);
  return archived
    .map((chat) => chatName(chat, contacts[chat.participantId ?? '']?.displayAlias, '').trim())
    .filter(Boolean)
    .slice(0, MAX_NAMES)
    .join(', ');
}
