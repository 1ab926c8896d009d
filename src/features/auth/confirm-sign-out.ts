import { isDecoyMode } from '@/core/current-account';
import { listAllUnsentPendingOutgoing } from '@/storage/messages';
import { confirmAction } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { resetNavigation } from './reset-navigation';

export const SIGN_OUT_TEXTS = {
  title: 'Выход',
  message:
    'Вы точно хотите выйти?\n\nВойти в приложение можно будет снова. Подключить несколько аккаунтов и переключаться между ними пока нельзя: одновременно работает один аккаунт.',
  confirmLabel: 'Выход',
};

const UNSENT_WARNING =
  'Не все сообщения отправлены: остальные уйдут, только когда Вы снова войдёте на этом устройстве.';
/** Longest time the dialog waits for the database. */
const DB_TIMEOUT_MS = 500;

async function hasUnsentMessages(): Promise<boolean> {
  if (isDecoyMode()) return false; // decoy messages stay pending forever
  const messages = await listAllUnsentPendingOutgoing();
  return messages.some(({ sendStatus }) => sendStatus === 'pending');
}

/** Warns about unsent messages: on someone else's computer they would never be sent. */
export async function confirmSignOut() {
  const { title, message, confirmLabel } = SIGN_OUT_TEXTS;
  const timeout = new Promise<false>((resolve) => setTimeout(resolve, DB_TIMEOUT_MS, false));
  const shouldWarn = await Promise.race([hasUnsentMessages().catch(() => false), timeout]);
  confirmAction(title, shouldWarn ? `${UNSENT_WARNING}\n\n${message}` : message, confirmLabel, signOut);
}

export async function signOut() {
  await useAuthStore.getState().logout();
  resetNavigation('/login');
}
