import { deleteSpace, removeSpaceMember } from '@/api/spaces-api';
import { AccountChangedError, ownUserId } from '@/core/current-account';
import { useLeaveOrDelete } from '@/features/chat-actions/use-leave-or-delete';
import type { Space } from '@/model/types/spaces';
import { confirmAction } from '@/store/alert-store';
import { applySpaceVisibilityLocally } from '@/store/conversation-list-store';

type NamedSpace = Space & { name: string };

interface LeaveOrDeleteOptions {
  showError?(failure: string | null): void;
  /** Navigates away from the page of the space. */
  onLeftOrDeleted?(): void;
}

const removeFromDevice = () => void applySpaceVisibilityLocally().catch(() => {}); // the next sync does it

async function leaveSpace({ id }: Space) {
  const userId = ownUserId();
  if (!userId) throw new AccountChangedError(); // signed out while the dialog was open
  await removeSpaceMember(id, userId);
  removeFromDevice();
}

async function deleteSpaceForEveryone({ id }: Space) {
  await deleteSpace(id);
  removeFromDevice();
}

function getFailureText(_reason: unknown, { myRole }: Space, action: 'leave' | 'delete'): string {
  if (action === 'delete') return 'Не удалось удалить пространство';
  const hint = ' — сначала назначьте администратора, он станет новым владельцем';
  return `Не удалось выйти из пространства${myRole === 'OWNER' ? hint : ''}`;
}

const confirmLeave = ({ name, myRole }: NamedSpace, leave: () => unknown) =>
  confirmAction(
    `Выйти из пространства «${name}»?`,
    myRole === 'OWNER'
      ? 'Право владельца перейдёт назначенному вами администратору. Если администратора нет, сначала назначьте его.'
      : 'Вы потеряете доступ к его чатам и группам.',
    'Выйти',
    leave,
  );

const confirmDelete = ({ name }: NamedSpace, remove: () => unknown) =>
  confirmAction(
    `Удалить пространство «${name}»?`,
    'Все чаты и группы этого пространства будут удалены безвозвратно для всех участников. Участник, для которого это было единственное пространство, будет удалён из приложения.',
    'Удалить',
    remove,
  );

/** Leaves a space, or deletes it for everyone. */
export const useLeaveOrDeleteSpace = (options?: LeaveOrDeleteOptions) =>
  useLeaveOrDelete<NamedSpace>({
    leave: { showConfirmation: confirmLeave, execute: leaveSpace },
    delete: { showConfirmation: confirmDelete, execute: deleteSpaceForEveryone },
    getFailureText,
    ...options,
  });
