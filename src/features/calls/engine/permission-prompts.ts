import { perAccountAndMode } from '@/core/account-store';
import { hasAppSettings, openAppSettings } from '@/platform/links';
import { getNotificationPermission } from '@/platform/notifications';
import { getItem, setItem } from '@/platform/secure-store';
import {
  canUseFullScreenIntent,
  isCallSessionAvailable,
  openFullScreenIntentSettings,
} from '@/session/native-push';
import { appAlert } from '@/store/alert-store';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';

const log = createDevLogger('call-permissions');

/** Shared by all accounts on the device. */
const PROMPTED_AT_KEY = 'notificationPermissionPromptAt';
const PROMPT_INTERVAL_MS = 3 * 24 * 60 * 60 * 1000;

let hasOfferedNotifications = false;
/** Resets with another account or the decoy chats, like the alert queue. */
const fullScreenOffer = perAccountAndMode(() => ({ isOpen: false }));

/** Offers to turn on notifications, once per run and not again for some days. */
export async function offerNotificationPermission() {
  if (hasOfferedNotifications || !hasAppSettings) return;
  try {
    if ((await getNotificationPermission()) === 'granted') return;
    const promptedAt = Number(await getItem(PROMPTED_AT_KEY)) || 0;
    if (!isOver(promptedAt, PROMPT_INTERVAL_MS)) return;
    hasOfferedNotifications = true;
    // If this fails, the next run of the app offers it again, which is harmless.
    await setItem(PROMPTED_AT_KEY, String(Date.now())).catch(() => {});
    appAlert(
      'Уведомления выключены',
      'Без разрешения на уведомления вы не увидите новые сообщения и входящие звонки, пока приложение закрыто. Включите их в настройках приложения.',
      [
        { text: 'Позже', style: 'cancel' },
        { text: 'Открыть настройки', onPress: () => void openAppSettings().catch(() => {}) },
      ],
    );
  } catch (error) {
    log('offering notifications failed', { error: String(error) });
  }
}

/**
 * Offers the permission whenever it is missing: without it, a locked phone shows only a small notification
 * for a call.
 */
export function offerFullScreenCallPermission() {
  const offer = fullScreenOffer();
  if (offer.isOpen || !isCallSessionAvailable || canUseFullScreenIntent()) return;
  offer.isOpen = true;
  const markClosed = () => {
    offer.isOpen = false;
  };
  appAlert(
    'Экран входящего звонка',
    'Чтобы при заблокированном телефоне звонок открывался на весь экран, как обычный вызов, разрешите «Полноэкранные уведомления» для приложения.',
    [
      { text: 'Позже', style: 'cancel', onPress: markClosed },
      {
        text: 'Открыть настройки',
        onPress: () => {
          markClosed();
          openFullScreenIntentSettings();
        },
      },
    ],
  );
}
