import { deleteGroup, exitFailure, leaveGroup } from '@/features/chat-actions/exits';
import { useExits } from '@/features/chat-actions/use-exits';
import { openGroupsOf } from '@/features/groups/joining/open-groups';
import { askBefore } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { useChatsInPlace } from '@/store/chats-in-place';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { useContents } from '@/ui/use-contents';
import { listSpaceGroups, type SpaceGroup } from './group-rows';

/** Returns the groups or channels of a space that the user is in or can join. */
export function useSpaceGroups(spaceId: string, isChannel: boolean) {
  const listed = useChatsInPlace();
  const secretIds = useConversationListStore((state) => state.secretIds);
  const isMadeUp = useAppLockStore((state) => state.decoyMode);
  const asked = isMadeUp ? null : spaceId;
  const { value: archived = [], reload: readArchive } = useContents(asked, listArchivedChats);
  const { value: open, missing, reload: askForOpen } = useContents(asked, () => openGroupsOf(spaceId));
  return {
    isLoading: !isMadeUp && !open && !missing.failure,
    /** Load state of the groups that can be joined. */
    missing,
    groups: listSpaceGroups(spaceId, isChannel, {
      joined: [...listed, ...archived],
      open: open ?? [],
      secretIds,
    }),
    reload: async () => void (await Promise.all([readArchive(), askForOpen()])),
  };
}

/** Leaves a group of a list, or deletes it for everyone. */
export const useGroupExits = (reload: () => Promise<void>) =>
  useExits<SpaceGroup>({
    leave: {
      ask: ({ title }, leave) =>
        askBefore('Покинуть группу?', `Вы выйдете из группы «${title}».`, 'Покинуть', leave),
      go: leaveGroup,
    },
    remove: {
      ask: ({ title }, remove) =>
        askBefore(
          'Удалить группу?',
          `Группа «${title}» и вся её история сообщений будут удалены безвозвратно для всех участников.`,
          'Удалить',
          remove,
        ),
      go: deleteGroup,
    },
    failure: exitFailure,
    async onOut() {
      await useConversationListStore.getState().syncFromServer({ full: true });
      await reload();
    },
  });
