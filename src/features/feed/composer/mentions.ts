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

const usersOf = (members: { user: UserSummary }[]) => members.map(({ user }) => user);

/** Returns the users who will be able to read the reply. There are no mentions in direct chats. */
async function readersOfReply(target: FeedItem): Promise<UserSummary[]> {
  const source = useFeedStore.getState().conversations[target.conversationId];
  const route = feedReplyRoute(target, source, ownUserId());
  if (route === 'conversation' && source?.type === 'GROUP')
    return usersOf(await getConversationMembers(source.id));
  if (route === 'comments' && target.discussionConversationId) {
    return usersOf(await getConversationMembers(target.discussionConversationId));
  }
  return [];
}

async function readersOfPost({ toContacts, spaceIds }: FeedAudience): Promise<UserSummary[]> {
  const membersOf = (id: string) => refreshSpaceData(`members:${id}`, () => getSpaceMembers(id));
  const members = await Promise.all(spaceIds.map((id) => membersOf(id).catch(() => []))); // members of other spaces are still offered
  return [...(toContacts ? useContactsStore.getState().contacts : []), ...members.flatMap(usersOf)];
}

async function findReaders(target: FeedItem | null): Promise<UserSummary[]> {
  const people = await (target ? readersOfReply(target) : readersOfPost(getCurrentAudience()));
  const known = new Set([ownUserId()]);
  return people.filter(({ id }) => !known.has(id) && known.add(id));
}

const NOBODY: UserSummary[] = [];

/** Returns the people who can be mentioned, reloaded each time the composer opens. */
export function useMentionable(target: FeedItem | null, isShown: boolean): UserSummary[] {
  const activeSpaceId = useFeedStore((state) => state.activeSpaceId);
  const context = target
    ? `${target.conversationId} ${target.discussionConversationId}`
    : `post ${activeSpaceId}`;
  const { status, value } = useQuery(isShown ? context : null, () => findReaders(target));
  return status === 'success' && value ? value : NOBODY; // names can still be typed
}
