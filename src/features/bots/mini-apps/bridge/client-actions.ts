/** What mini apps may request from the client around them, and the actions of the menu above them. */
import { router } from 'expo-router';
import { AccountChangedError } from '@/core/current-account';
import { clearHistory } from '@/features/chat-actions/chat-actions';
import { addMiniAppToHomeScreen, getMiniAppHomeScreenStatus } from '@/features/mini-app-launch/home-screen';
import type { MiniAppSession } from '@/model/types/bots';
import { type AppAlertButton, appAlert, confirmAction, isAlertOpen } from '@/store/alert-store';
import { resetPreviewToLatestLocal } from '@/store/message-store';
import { useMiniAppStore } from '@/store/mini-app-store';
import type { PopupButton } from './context';

const INTERNAL_LINK = /^\/@?([A-Za-z0-9_]{3,32})(?:\?(.*))?$/s;

/** Opens the profile of the user or bot in "/@name". Returns false for any other path. */
export function openMiniAppInternalLink(path: string): boolean {
  const [, username, query] = INTERNAL_LINK.exec(path) ?? [];
  if (!username) return false;
  const startapp = new URLSearchParams(query).get('startapp');
  const params = { username, ...(startapp === null ? null : { startapp }) };
  useMiniAppStore.getState().minimize();
  router.push({ pathname: '/profile/u/[username]', params });
  return true;
}

const POPUP_LABELS: Record<string, string> = { ok: 'OK', close: 'Закрыть', cancel: 'Отмена' };

/**
 * Resolves to the id of the tapped button. Dismissing the popup counts as a tap on its cancel button or its
 * only button. Null if it has neither, or if the mini app already has a popup open.
 */
export async function showPopup(
  alertKey: string,
  title: string,
  message: string,
  buttons: PopupButton[],
): Promise<string | null> {
  if (isAlertOpen(alertKey)) return null;
  return new Promise((resolve) => {
    const alertButtons = buttons.map(
      ({ id, type, text }): AppAlertButton => ({
        text: Object.hasOwn(POPUP_LABELS, type) ? POPUP_LABELS[type] : text || 'OK',
        style: type === 'destructive' || type === 'cancel' ? type : 'default',
        onPress: () => resolve(id),
      }),
    );
    const onDismiss = () => resolve(null);
    appAlert(title, message, alertButtons, { cancelable: true, isFromMiniApp: true, onDismiss, alertKey });
  });
}

export async function pinToHomeScreen(session: MiniAppSession): Promise<void> {
  if ((await getMiniAppHomeScreenStatus(session.botUserId)) === 'added') {
    appAlert('Уже на главном экране', `Ярлык «${session.botName}» уже есть на главном экране.`);
  } else if (!(await addMiniAppToHomeScreen(session))) {
    appAlert('Не удалось добавить ярлык', 'Ваш лаунчер не поддерживает ярлыки приложений.');
  }
}

export function confirmClearHistory(conversationId: string) {
  const clear = async () => {
    try {
      await clearHistory({ conversationId });
      await resetPreviewToLatestLocal(conversationId);
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      appAlert('Не удалось очистить историю', 'Проверьте соединение и попробуйте снова.');
    }
  };
  confirmAction('Очистить историю?', 'Сообщения исчезнут только у вас.', 'Очистить', clear);
}
