import { useFocusEffect } from 'expo-router';
import { useCallback, useRef, useState } from 'react';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import { deleteGroupConversation, listOpenGroups, removeConversationMember } from '@/api/conversations-api';
import { forThisAccount, ownUserId } from '@/core/this-account';
import { type OpenGroup, toOpenGroup } from '@/features/groups/joining/open-groups';
import type { LocalConversationRecord } from '@/storage/types';
import { appAlert, askBefore } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { listArchivedChats, useConversationListStore } from '@/store/conversation-list-store';
import { listSpaceGroups, type SpaceGroup } from './group-rows';

interface Loaded {
  archived: LocalConversationRecord[];
  open: OpenGroup[];
}

const NOTHING: Loaded = { archived: [], open: [] };

async function loadGroups(spaceId: string): Promise<Loaded> {
  const loadOpen = async () =>
    Promise.all((await listOpenGroups(spaceId)).map((card) => toOpenGroup(card, spaceId)));
  const none = () => [];
  const [archived, open] = await Promise.all([listArchivedChats().catch(none), loadOpen().catch(none)]);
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
      return () => {
        lastLoad.current += 1;
      };
    }, [load]),
  );

  const { archived, open } = (isOffline ? null : loaded) ?? NOTHING;
  return {
    isLoading: !isOffline && loaded === null,
    groups: listSpaceGroups(spaceId, isChannel, { joined: [...listed, ...archived], open, secretIds }),
    reload: load,
  };
}

/** The ways out of the groups of a list: for oneself, or for everybody. */
export function useGroupExits(reload: () => Promise<void>) {
  const [leavingId, setLeavingId] = useState<string | null>(null);
  const [deletingId, setDeletingId] = useState<string | null>(null);

  const takeOffList = async () => {
    await useConversationListStore.getState().syncFromServer({ full: true });
    await reload();
  };
  const leave = async ({ id }: SpaceGroup) => {
    const userId = ownUserId();
    if (!userId || leavingId) return;
    setLeavingId(id);
    try {
      await removeConversationMember(id, userId);
      await takeOffList();
    } catch (error) {
      appAlert('Ошибка', getConversationErrorMessage(error, 'removeMember'));
    }
    setLeavingId(null);
  };
  const remove = async ({ id, isChannel }: SpaceGroup) => {
    if (deletingId) return;
    setDeletingId(id);
    try {
      await deleteGroupConversation(id);
      await takeOffList();
    } catch {
      appAlert('Ошибка', isChannel ? 'Не удалось удалить канал' : 'Не удалось удалить группу');
    }
    setDeletingId(null);
  };

  return {
    leavingId,
    deletingId,
    confirmLeave: (group: SpaceGroup) =>
      askBefore('Покинуть группу?', `Вы выйдете из группы «${group.title}».`, 'Покинуть', () => leave(group)),
    confirmDelete: (group: SpaceGroup) =>
      askBefore(
        'Удалить группу?',
        `Группа «${group.title}» и вся её история сообщений будут удалены безвозвратно для всех участников.`,
        'Удалить',
        () => remove(group),
      ),
  };
}
