import { loadOpenGroups } from '@/features/groups/joining/open-groups';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { useQuery } from '@/ui/use-query';
import { listSpaceGroups } from '../administration/space-groups';

/** Returns how many groups and channels of a space the user can see. Empty while they are loading. */
export function useSpaceGroupCounts(spaceId: string): { groups?: number; channels?: number } {
  const listed = useConversationListStore((state) => state.conversations);
  const isComplete = useConversationListStore((state) => state.isComplete);
  const secretIds = useConversationListStore((state) => state.secretIds);
  const { value: archived } = useQuery(spaceId, listArchivedChats);
  const { value: open, status } = useQuery(spaceId, () => loadOpenGroups(spaceId));
  if (!isComplete || !archived || status === 'loading') return {};
  const sources = { joined: [...listed, ...archived], open: open ?? [], secretIds };
  const count = (isChannel: boolean) => listSpaceGroups(spaceId, isChannel, sources).length;
  return { groups: count(false), channels: count(true) };
}
