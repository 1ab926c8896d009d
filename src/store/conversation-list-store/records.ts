import { decryptGroupTitle } from '@/crypto/metadata';
import { spaceIdOf } from '@/model/spaces';
import type { ConversationDetail } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { conversationRecordFromDetail } from '@/storage/conversation-detail';
import type { ArchivedInSpace } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';

type Chat = LocalConversationRecord;

interface ServerChat {
  detail: ConversationDetail;
  existing: Chat | undefined;
  archived: boolean;
}

/** Converts the server's chat to the stored record. Writing it keeps what only the device knows. */
export async function toLocalRecord({ detail, existing, archived }: ServerChat): Promise<Chat> {
  return { ...conversationRecordFromDetail(detail), ...(await decryptTitle(detail, existing)), archived };
}

async function decryptTitle(
  { id, titleCiphertext, metadataVersion }: ConversationDetail,
  existing: Chat | undefined,
): Promise<Pick<Chat, 'decryptedTitle' | 'decryptedTitleVersion'>> {
  const unnamed = { decryptedTitle: null, decryptedTitleVersion: null };
  if (!titleCiphertext || !metadataVersion) return unnamed;
  const { decryptedTitle = null, decryptedTitleVersion = null } = existing ?? {};
  const existingTitle = decryptedTitle ? { decryptedTitle, decryptedTitleVersion } : null;
  if (existingTitle && decryptedTitleVersion === metadataVersion) return existingTitle;
  const title = await decryptGroupTitle(id, titleCiphertext);
  if (title !== null) return { decryptedTitle: title, decryptedTitleVersion: metadataVersion };
  return existingTitle ?? unnamed;
}

/** Returns whether the other user has changed their name, or deleted their account. */
export const isRenamed = (chat: Chat, { displayName, username }: UserSummary): boolean =>
  chat.participantDisplayName !== displayName || chat.participantUsername !== username;

/** Reuses unchanged records, and the previous list if nothing changed, so that only changes re-render. */
export function shareUnchangedConversations(previous: Chat[], next: Chat[]): Chat[] {
  const previousById = new Map(previous.map((chat) => [chat.conversationId, chat]));
  const shared = next.map((chat) => {
    const previousChat = previousById.get(chat.conversationId);
    return previousChat && isSameRecord(previousChat, chat) ? previousChat : chat;
  });
  const isUnchanged =
    shared.length === previous.length && shared.every((chat, index) => chat === previous[index]);
  return isUnchanged ? previous : shared;
}

function isSameRecord(a: Chat, b: Chat): boolean {
  if (a === b) return true;
  const names = Object.keys(a) as (keyof Chat)[];
  return names.length === Object.keys(b).length && names.every((name) => a[name] === b[name]);
}

type BySpace<Value> = Readonly<Record<string, Value>>;

function sumBySpace<Item extends Pick<Chat, 'spaceId'>>(
  items: Item[],
  amountOf: (item: Item) => number,
): BySpace<number> {
  const sums: Record<string, number> = {};
  for (const item of items) sums[spaceIdOf(item)] = (sums[spaceIdOf(item)] ?? 0) + amountOf(item);
  return sums;
}

/** Counts the archived chats, and how many of them have something unread. */
export const archiveCounts = (archived: ArchivedInSpace[]) => ({
  archivedCountBySpace: sumBySpace(archived, ({ chats }) => chats),
  archivedUnreadBySpace: sumBySpace(archived, ({ unread }) => unread),
});

/** Counts hidden chats and their unread messages. */
export const secretCounts = (secret: Chat[]) => ({
  secretCountBySpace: sumBySpace(secret, () => 1),
  secretUnreadBySpace: sumBySpace(secret, ({ unreadCount }) => unreadCount),
  secretIds: new Set(secret.map(({ conversationId }) => conversationId)),
});

/** The list before anything has been read. */
export const EMPTY_CHAT_LIST = {
  conversations: [],
  descriptionById: {},
  isLoadingInitial: true,
  isComplete: false,
  ...archiveCounts([]),
  ...secretCounts([]),
};
