/** What the message store needs from the bot platform. */
import { getBotInfo, invokeBot } from '@/api/bot-platform-api';
import { getSpaceMembers } from '@/api/spaces-api';
import { getPublicProfileByUsername } from '@/api/users-api';
import { perAccountAndMode } from '@/core/account-store';
import { createAccountGuard } from '@/core/current-account';
import { findBotMentions } from '@/model/mentions';
import { nonGlobalSpaceId } from '@/model/spaces';
import { getLocalConversation, listLocalConversationMembers } from '@/storage/conversations';
import { isOver } from '@/tools/is-over';

const KNOWN_MS = 2 * 60_000;
/** The most bots from outside the chat that one message can call. */
const MOST_GUESTS = 3;

type BotIds = ReadonlyMap<string, string>;

/** Creates a cache that keeps each response for a while. */
function createMemory<Answer>() {
  const known = new Map<string, { at: number; answer: Answer }>();
  return async (key: string, ask: () => Promise<Answer>): Promise<Answer> => {
    const before = known.get(key);
    if (before && !isOver(before.at, KNOWN_MS)) return before.answer;
    const answer = await ask();
    known.set(key, { at: Date.now(), answer });
    return answer;
  };
}

const memories = perAccountAndMode(() => ({
  /** By space, the ids of its bots by user name. */
  spaces: createMemory<BotIds>(),
  /** By user name; null for anyone but a bot that can be called from any chat. */
  guests: createMemory<string | null>(),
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
 * Calls the bots that a message mentions, so that they can reply in the chat. A failure stops it silently.
 */
export async function invokeMentionedSpaceBots(
  conversationId: string,
  messageId: string,
  text: string,
): Promise<void> {
  const { names } = findBotMentions(text);
  if (names.size === 0) return;
  const { spaces, guests } = memories();
  const guard = createAccountGuard();
  try {
    const chat = await getLocalConversation(conversationId);
    if (!chat || chat.isChannel || (chat.type !== 'group' && chat.type !== 'direct')) return;
    const spaceId = chat.type === 'group' ? nonGlobalSpaceId(chat) : null;
    const spaceBots = spaceId ? await spaces(spaceId, () => fetchSpaceBots(spaceId)) : null;
    const members = await listLocalConversationMembers(conversationId).catch(() => []);
    const present = new Set(
      [...members.map(({ user }) => user.username), chat.participantUsername].map((name) =>
        name?.toLowerCase(),
      ),
    );

    let guestCount = 0;
    for (const name of names) {
      let botUserId = spaceBots?.get(name) ?? null;
      if (!botUserId && !present.has(name) && guestCount < MOST_GUESTS) {
        botUserId = await guests(name, () => fetchGuest(name));
        if (botUserId) guestCount += 1;
      }
      guard();
      if (botUserId) await invokeBot(conversationId, { botUserId, messageId });
    }
  } catch {
    // The message itself has been sent.
  }
}
