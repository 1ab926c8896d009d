import { findBotMentions } from '@/model/mentions';
import { apiPath } from '@/session/api-path';
import { createDevLogger } from '@/tools/dev-logger';
import { createAccountClient } from './account-client';
import { type E2eBot, lookUpE2eState } from './e2e-state';

const log = createDevLogger('encrypted-chat-bots');

/**
 * Returns the bots that must be able to read a message: those it addresses and those that read everything.
 */
export async function botsToSealTo(
  conversationId: string,
  text: string,
  replyToSenderId: string | null,
): Promise<E2eBot[]> {
  const account = createAccountClient();
  const state = await lookUpE2eState(account, conversationId).catch(() => null);
  const bots = state?.bots ?? [];
  const { names: mentioned, isCommand } = findBotMentions(text);
  const recipients = bots.filter(
    ({ readsAll, botUserId, username }) =>
      readsAll || isCommand || botUserId === replyToSenderId || mentioned.has(username.toLowerCase()),
  );
  const memberNames = new Set(bots.map(({ username }) => username.toLowerCase()));
  const unknownNames = [...mentioned].filter((name) => !memberNames.has(name));
  if (unknownNames.length === 0) return recipients;
  try {
    const guests = await account.get<{ bots: E2eBot[] }>(
      apiPath`/conversations/${conversationId}/e2e/guest-bots?usernames=${unknownNames.join(',')}`,
    );
    return [...recipients, ...guests.bots];
  } catch (error) {
    log('mentioned bots could not be looked up', { conversationId, error: String(error) });
    return recipients;
  }
}

/** Always queries the server. Returns null if the chat has no key or the bot is not in it. */
export async function encryptedChatBot(conversationId: string, botUserId: string): Promise<E2eBot | null> {
  const state = await lookUpE2eState(createAccountClient(), conversationId, { force: true });
  if (typeof state?.keyVersion !== 'number') return null;
  return state.bots?.find((bot) => bot.botUserId === botUserId) ?? null;
}
