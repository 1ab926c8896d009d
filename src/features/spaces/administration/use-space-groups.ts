import { useFocusEffect } from 'expo-router';
import { useCallback, useRef, useState } from 'react';
import { forThisAccount } from '@/core/this-account';
import { deleteGroup, exitFailure, leaveGroup } from '@/features/chat-actions/exits';
import { useExits } from '@/features/chat-actions/use-exits';
import { type OpenGroup, openGroupsOf } from '@/features/groups/joining/open-groups';
import { onLineBack } from '@/session/server-events';
import type { LocalConversationRecord } from '@/storage/types';
import { askBefore } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { listSpaceGroups, type SpaceGroup } from './group-rows';

interface Loaded {
  archived: LocalConversationRecord[];
  /** Null: the server could not be asked. */
  open: OpenGroup[] | null;
}

async function loadGroups(spaceId: string): Promise<Loaded> {
  const [archived, open] = await Promise.all([
    listArchivedChats().catch(() => []),
    openGroupsOf(spaceId).catch(() => null),
  ]);
  return { archived, open };
}

/** The groups of a space, or its channels: those one is in, and those one may join. */
export function useSpaceGroups(spaceId: string, isChannel: boolean) {
  const listed = useConversationListStore((state) => state.conversations);
  const secretIds = useConversationListStore((state) => state.secretIds);
  const isOffline = useAppLockStore((state) => state.decoyMode);
  const [loaded, setLoaded] = useState<Loaded | null>(null);
  const lastLoad = useRef(0);

  const load = useCallback(async () => {
    const current = ++lastLoad.current;
    if (isOffline) return;
    const found = await forThisAccount(loadGroups(spaceId)).catch(() => null);
    if (found && current === lastLoad.current) setLoaded(found);
  }, [spaceId, isOffline]);
  useFocusEffect(
    useCallback(() => {
      void load();
      const stop = onLineBack(load);
      return () => {
        stop();
        lastLoad.current += 1;
      };
    }, [load]),
  );

  const { archived = [], open = [] } = (isOffline ? null : loaded) ?? {};
  const joined = [...listed, ...archived];
  return {
    isLoading: !isOffline && loaded === null,
    hasFailed: open === null,
    groups: listSpaceGroups(spaceId, isChannel, { joined, open: open ?? [], secretIds }),
    reload: load,
  };
}

/** The ways out of the groups of a list: for oneself, or for everybody. */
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
