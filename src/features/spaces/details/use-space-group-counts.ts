import { useEffect, useState } from 'react';
import { listOpenGroups } from '@/api/conversations-api';
import { forThisAccount } from '@/core/this-account';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { type CountedChat, countSpaceGroups } from './space-rules';

/** How many groups and channels a space has for the user: those of the hidden folder never count. */
export function useSpaceGroupCounts(spaceId: string) {
  const listed = useConversationListStore((state) => state.conversations);
  const secretIds = useConversationListStore((state) => state.secretIds);
  const [others, setOthers] = useState<CountedChat[]>([]);
  useEffect(() => {
    let isCurrent = true;
    const none = () => [];
    const load = async () => {
      const [archived, open] = await forThisAccount(
        Promise.all([listArchivedChats().catch(none), listOpenGroups(spaceId).catch(none)]),
      );
      const openHere = open.map(({ id, isChannel }) => ({ id, isChannel, spaceId }));
      if (isCurrent) setOthers([...archived.filter(isGroup).map(asCounted), ...openHere]);
    };
    load().catch(() => {}); // the account has changed, and its pages with it
    return () => {
      isCurrent = false;
    };
  }, [spaceId]);
  const chats = [...others, ...listed.filter(isGroup).map(asCounted)];
  return countSpaceGroups(
    spaceId,
    chats.filter(({ id }) => !secretIds.has(id)),
  );
}

type Listed = ReturnType<typeof useConversationListStore.getState>['conversations'][number];
const isGroup = ({ type }: Listed) => type === 'group';
const asCounted = ({ conversationId: id, spaceId, isChannel }: Listed): CountedChat => ({
  id,
  spaceId,
  isChannel,
});
