import { getBotInfo, invokeBot } from '@/api/bot-platform-api';
import { getSpaceMembers } from '@/api/spaces-api';
import { getPublicProfileByUsername } from '@/api/users-api';
import { perAccountAndMode } from '@/core/account-store';
import { createAccountGuard } from '@/core/current-account';
import { findBotMentions } from '@/model/mentions';
import { nonGlobalSpaceId } from '@/model/spaces';
import { getLocalConversation, listLocalConversationMembers } from '@/storage/conversations';
import { isOver } from '@/tools/is-over';

const CACHE_MS = 2 * 60_000;
/** The most bots from outside the chat that one message can call. */
const MAX_GUEST_BOTS = 3;

type BotIds = ReadonlyMap<string, string>;

/** Creates a cache that keeps each response for a while. */
function createResponseCache<Result>() {
  const cache = new Map<string, { at: number; result: Result }>();
  return async (key: string, load: () => Promise<Result>): Promise<Result> => {
    const cached = cache.get(key);
    if (cached && !isOver(cached.at, CACHE_MS)) return cached.result;
    const result = await load();
    cache.set(key, { at: Date.now(), result });
    return result;
  };
}

const responseCaches = perAccountAndMode(() => ({
  /** By space, the ids of its bots by user name. */
  getCachedSpaceBots: createResponseCache<BotIds>(),
  /** By user name; null for anyone but a bot that can be called from any chat. */
  getCachedGuest: createResponseCache<string | null>(),
}));

async function fetchSpaceBots(spaceId: string): Promise<BotIds> {
  const members = await getSpaceMembers(spaceId);
  return new Map(
    members.flatMap(({ user }) =>
      user.isBot && user.username ? [[user.username.toLowerCase(), user.id]] : [],
    ),
  );
}

async function fetchGuest(username: string): Promise<string | null> {
  try {
    const { id, isBot } = await getPublicProfileByUsername(username);
    return isBot && (await getBotInfo(id)).guestEnabled ? id : null;
  } catch {
    return null;
  }
}

/**
 * Invokes the bots that a message mentions, so that they can reply in the chat. Never rejects: after a
 * failure, the remaining bots are not invoked.
 */
export async function invokeMentionedSpaceBots(
  conversationId: string,
  messageId: string,
  text: string,
): Promise<void> {
  const { names } = findBotMentions(text);
  if (names.size === 0) return;
  const { getCachedSpaceBots, getCachedGuest } = responseCaches();
  const guard = createAccountGuard();
  try {
    const chat = await getLocalConversation(conversationId);
    if (!chat || chat.isChannel || (chat.type !== 'group' && chat.type !== 'direct')) return;
    const spaceId = chat.type === 'group' ? nonGlobalSpaceId(chat) : null;
    const spaceBots = spaceId ? await getCachedSpaceBots(spaceId, () => fetchSpaceBots(spaceId)) : null;
    const members = await listLocalConversationMembers(conversationId).catch(() => []);
    const memberNames = new Set(
      [...members.map(({ user }) => user.username), chat.participantUsername].map((name) =>
        name?.toLowerCase(),
      ),
    );

    let guestCount = 0;
    for (const name of names) {
      let botUserId = spaceBots?.get(name) ?? null;
      if (!botUserId && !memberNames.has(name) && guestCount < MAX_GUEST_BOTS) {
        botUserId = await getCachedGuest(name, () => fetchGuest(name));
        if (botUserId) guestCount += 1;
      }
      guard();
      if (botUserId) await invokeBot(conversationId, { botUserId, messageId });
    }
  } catch {
    // The message itself has been sent.
  }
}
