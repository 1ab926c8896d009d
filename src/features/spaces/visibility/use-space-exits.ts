import { useState } from 'react';
import { deleteSpace, removeSpaceMember } from '@/api/spaces-api';
import { ownUserId } from '@/core/this-account';
import type { Space } from '@/model/types/spaces';
import { appAlert, askBefore } from '@/store/alert-store';
import { applySpaceVisibilityLocally } from '@/store/conversation-list-store';

interface SpaceExitsOptions {
  /** Says that an exit has failed. */
  tell?(text: string): void;
  /** Leads away from the page of the space. */
  onLeft?(): void;
}

const alertFailure = (text: string) => appAlert('Ошибка', text);

/** The ways out of a space: for oneself, or for everybody. */
export function useSpaceExits({ tell = alertFailure, onLeft }: SpaceExitsOptions = {}) {
  const [leavingId, setLeavingId] = useState<string | null>(null);
  const [deletingId, setDeletingId] = useState<string | null>(null);

  const takeOffDevice = () => applySpaceVisibilityLocally().catch(() => {}); // the next sync does it

  async function leave({ id, myRole }: Space) {
    const userId = ownUserId();
    if (!userId || leavingId) return;
    setLeavingId(id);
    try {
      await removeSpaceMember(id, userId);
      void takeOffDevice();
      onLeft?.();
    } catch {
      const advice = ' — сначала назначьте администратора, он станет новым владельцем';
      tell(`Не удалось выйти из пространства${myRole === 'OWNER' ? advice : ''}`);
    }
    setLeavingId(null);
  }

  async function remove({ id }: Space) {
    if (deletingId) return;
    setDeletingId(id);
    try {
      await deleteSpace(id);
      void takeOffDevice();
    } catch {
      tell('Не удалось удалить пространство');
    }
    setDeletingId(null);
  }

  return {
    leavingId,
    deletingId,
    confirmLeave: (space: Space, name: string) =>
      askBefore(
        `Выйти из пространства «${name}»?`,
        space.myRole === 'OWNER'
          ? 'Право владельца перейдёт назначенному вами администратору. Если администратора нет, сначала назначьте его.'
          : 'Вы потеряете доступ к его чатам и группам.',
        'Выйти',
        () => leave(space),
      ),
    confirmDelete: (space: Space, name: string) =>
      askBefore(
        `Удалить пространство «${name}»?`,
        'Все чаты и группы этого пространства будут удалены безвозвратно для всех участников. Участник, для которого это было единственное пространство, будет удалён из приложения.',
        'Удалить',
        () => remove(space),
      ),
  };
}
