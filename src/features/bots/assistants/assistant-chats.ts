import { router } from 'expo-router';
import { useEffect, useMemo } from 'react';
import { createAccountCheck } from '@/core/current-account';
import { chatName } from '@/messaging/chat-texts';
import type { LocalConversationRecord } from '@/storage/types';
import { appAlert } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useSecretariesStore } from '@/store/secretaries-store';

type Chat = LocalConversationRecord;

/** Returns whether a bot can answer in this chat on the user's behalf. */
export function isAssistantEligible(
  chat: Pick<Chat, 'type' | 'isChannel'> & Partial<Pick<Chat, 'isSaved' | 'participantIsBot'>>,
): boolean {
  if (chat.isSaved) return false;
  if (chat.type === 'direct') return !chat.participantIsBot;
  return chat.type === 'group' && !chat.isChannel;
}

/** Returns a function that names chats as the chat list does. */
export function useChatTitle(): (chat: Chat) => string {
  const contacts = useContactsStore((state) => state.contactsById);
  return (chat) => chatName(chat, contacts[chat.participantId ?? '']?.displayAlias);
}

/** Returns a function that looks up the name of a bot the user has a chat with. */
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
 * Reloads the assistant rules on mount, for menus that show them among other items: changes made by bots or
 * on other devices are not pushed. Returns false while the rules are unknown.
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

/** Shows an alert if the change fails. The store rolls it back itself. */
export async function saveOrAlert(change: Promise<void>, title: string, text: string) {
  const isSameAccount = createAccountCheck();
  try {
    await change;
  } catch {
    if (isSameAccount()) appAlert(title, text);
  }
}
