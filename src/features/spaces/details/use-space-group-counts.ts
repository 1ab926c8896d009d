import { loadOpenGroups } from '@/features/groups/joining/open-groups';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { useQuery } from '@/ui/use-query';
import { listSpaceGroups } from '../administration/space-groups';

/** Returns how many groups and channels of a space the user can see. Empty while they are loading. */
export function useSpaceGroupCounts(spaceId: string): { groups?: number; channels?: number } {
  const listedChats = useConversationListStore((state) => state.conversations);
  const isComplete = useConversationListStore((state) => state.isComplete);
  const secretIds = useConversationListStore((state) => state.secretIds);
  const { value: archivedChats } = useQuery(spaceId, listArchivedChats);
  const { value: openGroups, status } = useQuery(spaceId, () => loadOpenGroups(spaceId));
  if (!isComplete || !archivedChats || status === 'loading') return {};
  const sources = {
    joinedChats: [...listedChats, ...archivedChats],
    openGroups: openGroups ?? [],
    secretIds,
  };
  const count = (isChannel: boolean) => listSpaceGroups(spaceId, isChannel, sources).length;
  return { groups: count(/* isChannel */ false), channels: count(/* isChannel */ true) };
}
