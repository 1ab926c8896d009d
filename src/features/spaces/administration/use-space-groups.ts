import { deleteGroup, getLeaveOrDeleteError, leaveGroup } from '@/features/chat-actions/leave-group';
import { useLeaveOrDelete } from '@/features/chat-actions/use-leave-or-delete';
import { loadOpenGroups } from '@/features/groups/joining/open-groups';
import { confirmAction } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { useChatsInStableOrder } from '@/store/stable-chat-order';
import { usePageQuery } from '@/ui/use-page-query';
import { listSpaceGroups, type SpaceGroup } from './space-groups';

/** Returns the groups or channels of a space that the user is in or can join. */
export function useSpaceGroups(spaceId: string, isChannel: boolean) {
  const listedChats = useChatsInStableOrder();
  const secretIds = useConversationListStore((state) => state.secretIds);
  const isDecoy = useAppLockStore((state) => state.decoyMode);
  const queryKey = isDecoy ? null : spaceId;
  const { value: archivedChats = [], reload: reloadArchive } = usePageQuery(queryKey, listArchivedChats);
  const {
    value: openGroups,
    loadError,
    reload: reloadOpen,
  } = usePageQuery(queryKey, () => loadOpenGroups(spaceId));
  return {
    isLoading: !isDecoy && !openGroups && !loadError.failure,
    /** Load state of the groups that can be joined. */
    loadError,
    groups: listSpaceGroups(spaceId, isChannel, {
      joinedChats: [...listedChats, ...archivedChats],
      openGroups: openGroups ?? [],
      secretIds,
    }),
    reload: async () => void (await Promise.all([reloadArchive(), reloadOpen()])),
  };
}

/** Leaves a group of a list, or deletes it for everyone. */
export const useLeaveOrDeleteGroup = (reload: () => Promise<void>) =>
  useLeaveOrDelete<SpaceGroup>({
    leave: {
      showConfirmation: ({ title }, leave) =>
        confirmAction('Покинуть группу?', `Вы выйдете из группы «${title}».`, 'Покинуть', leave),
      execute: leaveGroup,
    },
    delete: {
      showConfirmation: ({ title }, remove) =>
        confirmAction(
          'Удалить группу?',
          `Группа «${title}» и вся её история сообщений будут удалены безвозвратно для всех участников.`,
          'Удалить',
          remove,
        ),
      execute: deleteGroup,
    },
    getFailureText: getLeaveOrDeleteError,
    async onLeftOrDeleted() {
      await useConversationListStore.getState().syncFromServer({ full: true });
      await reload();
    },
  });
