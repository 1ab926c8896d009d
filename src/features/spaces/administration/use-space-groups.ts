import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { forThisAccount } from '@/core/this-account';
import { deleteGroup, exitFailure, leaveGroup } from '@/features/chat-actions/exits';
import { useExits } from '@/features/chat-actions/use-exits';
import { type OpenGroup, openGroupsOf } from '@/features/groups/joining/open-groups';
import { onLineBack } from '@/session/server-events';
import type { LocalConversationRecord } from '@/storage/types';
import { askBefore } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { createFreshAnswers } from '@/tools/fresh-answers';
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
  const [answers] = useState(createFreshAnswers);

  const load = useCallback(async () => {
    if (isOffline) return;
    await answers.ask(() => forThisAccount(loadGroups(spaceId)), setLoaded).catch(() => {}); // of the former account
  }, [spaceId, isOffline, answers]);
  useFocusEffect(
    useCallback(() => {
      void load();
      return onLineBack(load);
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
