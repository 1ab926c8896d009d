/** The first user's feed: entries of every kind and for every audience. */
import type { Space } from '../../src/model/types/spaces';
import { requestAs } from './api-requests.ts';
import { type DemoTools, findPeople, MARINA, SONYA } from './demo-actions.ts';
import { BOT, FEED_ENTRIES, type FeedEntry, type FeedTarget } from './feed-texts.ts';
import { createFileActions } from './seed-files.ts';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** The feed is sorted by the order of writing, so its entries must be newer than the chats. */
const PERIOD_MS = 60 * HOUR_MS;

export async function seedFeed(tools: DemoTools) {
  const { core, api, people } = tools;
  const accounts = [...findPeople(tools), people.find('word_of_day_bot')];
  if (!accounts[MARINA]) return;
  const { request, attach, getId, openGroup, markAllRead, say } = createFileActions(tools, accounts);
  const start = core.clock.now();
  core.clock.set(start - PERIOD_MS - MINUTE_MS);

  /** Omits the global space, which comes first. */
  const listSpaces = async (person: number): Promise<Space[]> =>
    accounts[person] ? (await request(person, 'GET', '/spaces')).slice(1) : [];
  const marinaSpaceIds = (await listSpaces(MARINA)).map(({ id }) => id);
  const listSpacesWithMarina = async (person: number) =>
    (await listSpaces(person)).filter(({ id }) => marinaSpaceIds.includes(id));
  const clubId = (await listSpacesWithMarina(SONYA)).find(({ myRole }) => myRole === 'OWNER')?.id;
  const targetChatIds = clubId && accounts[BOT] ? await createTargetChats(clubId) : {};

  /** Creates chats inside a space, so that the default chat list stays as it is. */
  async function createTargetChats(spaceId: string): Promise<Partial<Record<FeedTarget, string>>> {
    const withBot = { userId: getId(BOT), spaceId };
    return {
      channel: await openGroup(SONYA, 'Полка новинок', [MARINA], {
        spaceId,
        isChannel: true,
        settings: { discussionsEnabled: true },
      }),
      group: await openGroup(SONYA, 'Обмен книгами', [MARINA], { spaceId }),
      bot: (await request(MARINA, 'POST', '/conversations/direct', withBot)).conversation.id,
    };
  }

  async function post({ person, target, text, files = [] }: FeedEntry) {
    const { conversationId } = await request(person, 'POST', '/feed/my', {});
    const spaceIds = target === 'contacts' ? [] : (await listSpacesWithMarina(person)).map(({ id }) => id);
    const messageId = await say(person, conversationId, await attach(person, conversationId, text, files), {
      feedToContacts: target !== 'space' || spaceIds.length === 0,
      feedSpaceIds: target === 'space' ? spaceIds.slice(0, 1) : spaceIds,
    });
    return { conversationId, messageId };
  }

  async function publish(entry: FeedEntry) {
    const { person, target, text } = entry;
    if (target === 'contacts' || target === 'space' || target === 'both') return post(entry);
    if (target === 'notice' && clubId) await request(person, 'POST', `/spaces/${clubId}/announce`, { text });
    const conversationId = targetChatIds[target];
    if (!conversationId) return undefined;
    const messageId = await say(person, conversationId, text, { toFeed: target === 'group' });
    return { conversationId, messageId };
  }

  for (const [index, entry] of FEED_ENTRIES.entries()) {
    if (!accounts[entry.person]) continue;
    // Newer entries are closer together.
    const age = (1 - (index + 1) / FEED_ENTRIES.length) ** 3;
    core.clock.set(start - Math.round(age * PERIOD_MS) - 8 * MINUTE_MS);
    const message = await publish(entry);
    if (!message) continue;
    const path = `/conversations/${message.conversationId}/messages/${message.messageId}`;
    for (const [person, emoji, attachmentId] of entry.reactions ?? []) {
      // Refused if the post is no longer visible to the user, whose contacts may have changed since.
      const account = accounts[person];
      if (account) await requestAs(core, api, account, 'PUT', `${path}/reactions`, { emoji, attachmentId });
    }
    for (const [person, text] of entry.comments ?? []) {
      await say(person, (await request(person, 'POST', `${path}/discussion`)).conversationId, text);
    }
  }

  if (!clubId) return;
  for (const person of [MARINA, SONYA]) {
    const notices = (await request(person, 'GET', `/conversations/system?spaceId=${clubId}`)).conversation.id;
    await markAllRead(person, notices);
  }
  for (const chatId of Object.values(targetChatIds)) await markAllRead(MARINA, chatId);
  if (targetChatIds.group) await markAllRead(SONYA, targetChatIds.group);
}
