import { setBotBlocked } from '@/api/bot-platform-api';
import { AccountChangedError } from '@/core/current-account';
import { appAlert, confirmAction } from '@/store/alert-store';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { toast } from '@/store/toast';

interface BlockTarget {
  id: string;
  isBot?: boolean;
}

const TRY_AGAIN = 'Проверьте соединение и попробуйте снова.';

export function confirmBlockUser(user: BlockTarget, name: string) {
  const [title, message] = user.isBot
    ? [`Остановить и заблокировать ${name}`, `Бот ${name} больше не сможет писать Вам сообщения.`]
    : [`Заблокировать ${name}`, `Запретить ${name} писать Вам сообщения и звонить?`];
  confirmAction(title, message, 'Заблокировать', () => blockUser(user, name));
}

/** Ignores failures: the user is blocked even if the bot platform does not know. */
function notifyBotPlatform({ id, isBot }: BlockTarget, blocked: boolean) {
  if (isBot) setBotBlocked(id, blocked).catch(() => {});
}

/** Blocks without confirmation. Shows an error instead of throwing. */
export async function blockUser(user: BlockTarget, name: string) {
  try {
    await useBlockedUsersStore.getState().block(user);
    notifyBotPlatform(user, /* blocked */ true);
    toast(`${name} заблокирован(а)`);
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    appAlert('Не удалось заблокировать', TRY_AGAIN);
  }
}

/** Unblocks without confirmation. Shows an error instead of throwing. */
export async function unblockUserWithToast(user: BlockTarget, name: string): Promise<void> {
  try {
    await useBlockedUsersStore.getState().unblock(user.id);
    notifyBotPlatform(user, /* blocked */ false);
    toast(`${name} разблокирован(а)`);
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    appAlert('Не удалось разблокировать', TRY_AGAIN);
  }
}
