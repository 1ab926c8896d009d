import { router } from 'expo-router';
import { useEffect, useMemo } from 'react';
import { signInWatch } from '@/core/account-scope';
import { chatName } from '@/messaging/chat-texts';
import type { LocalConversationRecord } from '@/storage/types';
import { appAlert } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSecretariesStore } from '@/store/secretaries-store';

type Chat = LocalConversationRecord;

/** Whether a bot can answer there in the user's name. */
export function isAssistantEligible(
  chat: Pick<Chat, 'type' | 'isChannel'> & Partial<Pick<Chat, 'isSaved' | 'participantIsBot'>>,
): boolean {
  if (chat.isSaved) return false;
  return chat.type === 'direct' ? !chat.participantIsBot : chat.type === 'group' && !chat.isChannel;
}

/** Names chats as the chat list does. */
export function useChatTitle(): (chat: Chat) => string {
  const contacts = useContactsStore((state) => state.contactsById);
  return (chat) => chatName(chat, contacts[chat.participantId ?? '']?.displayAlias);
}

/** Names the bots that the user talks to. */
export function useBotLabel(): (botUserId: string) => string {
  const chats = useConversationListStore((state) => state.conversations);
  return useMemo(() => {
    const labels = new Map<string, string>();
    for (const { participantId, participantIsBot, participantDisplayName, participantUsername } of chats) {
      if (!participantId || !participantIsBot) continue;
      labels.set(participantId, participantDisplayName || `@${participantUsername || 'бот'}`);
    }
    return (botUserId) => labels.get(botUserId) ?? 'Бот';
  }, [chats]);
}

export const openSecretaries = () => router.push('/profile/secretaries');

/**
 * For menus that show the rules beside other things. Each asks when it opens, as nobody tells what other devices and
 * bots have changed, and shows meanwhile what is known; before the first answer nothing is said of assistants.
 */
export function useSecretariesLoaded(): boolean {
  useEffect(() => {
    useSecretariesStore
      .getState()
      .load()
      .catch(() => {});
  }, []);
  return useSecretariesStore((state) => state.loaded);
}

/** The store takes back by itself what the server refuses. */
export async function saveOrTell(change: Promise<void>, title: string, text: string) {
  const isSameSignIn = signInWatch();
  try {
    await change;
  } catch {
    if (isSameSignIn()) appAlert(title, text);
  }
}
