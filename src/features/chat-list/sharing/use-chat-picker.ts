import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { canWriteTo } from '@/features/groups/channel-rights';
import { contextOfRecord } from '@/messaging/chat-context';
import { matchesChatName } from '@/messaging/chat-texts';
import { pluralWord } from '@/model/plural';
import { spaceIdOf } from '@/model/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useChatsInStableOrder } from '@/store/stable-chat-order';

/** Lets the user choose among the chats they can write to. */
export function useChatPicker(title: string) {
  const conversations = useChatsInStableOrder();
  const contacts = useContactsStore((state) => state.contactsById);
  const [spaceId, setSpaceId] = useState(() => useSpacesStore.getState().activeSpaceId);
  const [query, setQuery] = useState('');
  const [chosenIds, setChosenIds] = useState<readonly string[]>([]);
  const [preselectedId, preselect] = useState<string | null>(null);
  useFocusEffect(
    useCallback(() => {
      const { loadLocalFirst, syncFromServer } = useConversationListStore.getState();
      void loadLocalFirst().then(() => syncFromServer());
    }, []),
  );

  const candidates = conversations.filter(canWriteTo);
  const preselected =
    preselectedId && candidates.find(({ conversationId }) => conversationId === preselectedId);
  if (preselected) {
    preselect(null);
    setChosenIds([preselected.conversationId]);
    setSpaceId(spaceIdOf(preselected));
  }
  const matches = (chat: LocalConversationRecord) =>
    spaceIdOf(chat) === spaceId &&
    matchesChatName(chat, contacts[chat.participantId ?? '']?.displayAlias, query);
  const matchingChats = candidates.filter(matches);
  const chosenChats = chosenIds.flatMap((id) => candidates.find((chat) => chat.conversationId === id) ?? []);
  return {
    hasCandidates: candidates.length > 0,
    /** Saved messages come first. */
    visibleChats: [
      ...matchingChats.filter(({ isSaved }) => isSaved),
      ...matchingChats.filter(({ isSaved }) => !isSaved),
    ],
    chosenIds,
    /** In the order they were chosen. */
    chosenChats: chosenChats.map(contextOfRecord),
    title: chosenChats.length > 0 ? countRecipients(chosenChats.length) : title,
    toggle: useCallback(
      ({ conversationId: id }: LocalConversationRecord) =>
        setChosenIds((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id])),
      [],
    ),
    /** Selects only this chat, as soon as the list contains it. */
    preselect,
    query,
    setQuery,
    spaceId,
    setSpaceId,
  };
}

export type ChatPicker = ReturnType<typeof useChatPicker>;

const countRecipients = (count: number) =>
  `${count} ${pluralWord(count, 'получатель', 'получателя', 'получателей')}`;
