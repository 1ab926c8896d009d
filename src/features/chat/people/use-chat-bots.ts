import { useEffect } from 'react';
import type { BotInfo } from '@/model/types/bots';
import type { ConversationDetail } from '@/model/types/chats';
import { botCardKey, useBotStore } from '@/store/bot-store';
import { useChatState, useChatView } from '../contract';
import { type OfferedCommand, offeredCommands } from './bot-commands';

/** The other side of a chat with a bot. */
export const botOf = (detail: ConversationDetail | null) =>
  (detail?.type === 'direct' && detail.participant?.isBot && detail.participant) || null;

/** A bot may have something else to offer in each chat with it. In groups all are the same to it. */
const cardKey = (botUserId: string, detail: ConversationDetail | null) =>
  botCardKey(botUserId, botOf(detail) ? detail?.id : undefined);

/** Asks for the bots of the chat, once for all who show something of them. */
export function useBotsLoading() {
  const { chatId } = useChatView();
  const botId = useChatState(({ detail }) => botOf(detail)?.id);
  const memberIds = useChatState(({ detail, people }) => (detail?.type === 'group' ? people.botIds : null));
  useEffect(() => {
    // Its threads and buttons follow the server at each opening.
    if (botId) void useBotStore.getState().load(botId, chatId, true);
  }, [botId, chatId]);
  useEffect(() => {
    for (const id of memberIds ?? []) void useBotStore.getState().load(id);
  }, [memberIds]);
}

/** The bot one writes to; null in other chats, and until it is known. */
export function useBotOfChat(): BotInfo | null {
  const key = useChatState(({ detail }) => {
    const bot = botOf(detail);
    return bot && cardKey(bot.id, detail);
  });
  return useBotStore(({ byKey }) => (key && byKey[key]?.info) || null);
}

const NO_COMMANDS: OfferedCommand[] = [];

/** Of all bots in the chat. */
export function useBotCommands(): OfferedCommand[] {
  const botIds = useChatState(({ people }) => people.botIds);
  const detail = useChatState((state) => state.detail);
  const cards = useBotStore(({ byKey }) => (botIds.size > 0 ? byKey : null));
  if (!cards || !detail) return NO_COMMANDS;
  const bots = [...botIds].flatMap((id) => cards[cardKey(id, detail)]?.info ?? []);
  return offeredCommands(bots, detail);
}

/** Texts may be sent to bots here: their commands can be pressed. */
export const useHasBots = () => useChatState(({ people }) => people.botIds.size > 0);
