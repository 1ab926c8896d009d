import { listOpenGroups } from '@/api/conversations-api';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { useAnswer } from '@/ui/use-answer';
import { type CountedChat, countSpaceGroups } from './space-rules';

/**
 * How many groups and channels a space has for the user: those of the hidden folder never count. Nothing until all are
 * known.
 */
export function useSpaceGroupCounts(spaceId: string): Partial<ReturnType<typeof countSpaceGroups>> {
  const listed = useConversationListStore((state) => state.conversations);
  const isComplete = useConversationListStore((state) => state.isComplete);
  const secretIds = useConversationListStore((state) => state.secretIds);
  const others = useAnswer(spaceId, () => listOthers(spaceId));
  if (!isComplete || others.status !== 'success' || !others.value) return {};
  const chats = [...others.value, ...listed.filter(isGroup).map(asCounted)];
  return countSpaceGroups(
    spaceId,
    chats.filter(({ id }) => !secretIds.has(id)),
  );
}

/** The archived ones, and those that one may join. */
async function listOthers(spaceId: string): Promise<CountedChat[]> {
  const [archived, open] = await Promise.all([listArchivedChats(), listOpenGroups(spaceId)]);
  return [
    ...archived.filter(isGroup).map(asCounted),
    ...open.map(({ id, isChannel }) => ({ id, isChannel, spaceId })),
  ];
}

type Listed = ReturnType<typeof useConversationListStore.getState>['conversations'][number];
const isGroup = ({ type, isSaved }: Listed) => type === 'group' && !isSaved;
const asCounted = ({ conversationId: id, spaceId, isChannel }: Listed): CountedChat => ({
  id,
  spaceId,
  isChannel,
});
