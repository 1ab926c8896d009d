import { getConversationMembers } from '@/api/conversations-api';
import { getSpaceMembers } from '@/api/spaces-api';
import { ownUserId } from '@/core/current-account';
import { refreshSpaceData } from '@/features/chat-list/search/space-data-cache';
import type { FeedItem } from '@/model/types/feed';
import type { FeedAudience } from '@/model/types/messages';
import type { UserSummary } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { useFeedStore } from '@/store/feed-store';
import { useQuery } from '@/ui/use-query';
import { feedReplyRoute } from '../actions/item-actions';
import { getCurrentAudience } from './audience';

const getUsers = (members: { user: UserSummary }[]) => members.map(({ user }) => user);

/** Returns the users who will be able to read the reply. There are no mentions in direct chats. */
async function getReplyReaders(target: FeedItem): Promise<UserSummary[]> {
  const source = useFeedStore.getState().conversations[target.conversationId];
  const route = feedReplyRoute(target, source, ownUserId());
  if (route === 'conversation' && source?.type === 'GROUP')
    return getUsers(await getConversationMembers(source.id));
  if (route === 'comments' && target.discussionConversationId) {
    return getUsers(await getConversationMembers(target.discussionConversationId));
  }
  return [];
}

async function getPostReaders({ toContacts, spaceIds }: FeedAudience): Promise<UserSummary[]> {
  const loadMembers = (id: string) => refreshSpaceData(`members:${id}`, () => getSpaceMembers(id));
  // If a request fails, members of the other spaces are still offered.
  const members = await Promise.all(spaceIds.map((id) => loadMembers(id).catch(() => [])));
  return [...(toContacts ? useContactsStore.getState().contacts : []), ...members.flatMap(getUsers)];
}

/** Returns everyone else who will be able to read the reply or post. */
async function findReaders(target: FeedItem | null): Promise<UserSummary[]> {
  const readers = await (target ? getReplyReaders(target) : getPostReaders(getCurrentAudience()));
  const excludedIds = new Set([ownUserId()]);
  return readers.filter(({ id }) => {
    if (excludedIds.has(id)) return false;
    excludedIds.add(id); // the same person may be in several spaces
    return true;
  });
}

const NO_USERS: UserSummary[] = [];

/** Returns the users who can be mentioned. They are reloaded each time the composer opens. */
export function useMentionableUsers(target: FeedItem | null, isShown: boolean): UserSummary[] {
  const activeSpaceId = useFeedStore((state) => state.activeSpaceId);
  const queryKey = target
    ? `${target.conversationId} ${target.discussionConversationId}`
    : `post ${activeSpaceId}`;
  const { status, value } = useQuery(isShown ? queryKey : null, () => findReaders(target));
  return status === 'success' && value ? value : NO_USERS; // a mention can still be typed in full
}
