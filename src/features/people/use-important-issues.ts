import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { missingRequiredProfileFields, phoneNeedsVerification } from '@/model/profile-rules';
import { onAppStateChange } from '@/platform/app-state';
import { getNotificationPermission } from '@/platform/notifications';
import { canUseFullScreenIntent, isNativeMessagePushAvailable } from '@/session/native-push';
import { useAuthStore } from '@/store/auth-store';

export interface ImportantIssue {
  kind: 'phone' | 'phoneVerify' | 'notifications' | 'callScreen';
  title: string;
}

/**
 * Returns what keeps the app from working fully. Checks again whenever the screen or the app comes to the
 * foreground, and when `version` changes.
 */
export function useImportantIssues(version = 0): ImportantIssue[] {
  const user = useAuthStore((state) => state.user);
  const [notificationsOff, setNotificationsOff] = useState(false);
  const [callScreenOff, setCallScreenOff] = useState(false);

  const check = useCallback(() => {
    getNotificationPermission().then(
      (permission) => setNotificationsOff(permission !== 'granted'),
      () => {}, // unknown, so nothing is reported
    );
    // Only phones have this setting.
    if (isNativeMessagePushAvailable) setCallScreenOff(!canUseFullScreenIntent());
  }, []);
  useFocusEffect(check);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version triggers another check
  useEffect(check, [check, version]);
  useEffect(() => onAppStateChange((state) => state === 'active' && check()), [check]);

  const issues: ImportantIssue[] = [];
  if (user && missingRequiredProfileFields(user).includes('phone')) {
    issues.push({ kind: 'phone', title: 'Укажите номер телефона' });
  } else if (user && phoneNeedsVerification(user)) {
    issues.push({ kind: 'phoneVerify', title: 'Подтвердите номер телефона' });
  }
  if (notificationsOff) issues.push({ kind: 'notifications', title: 'Включите уведомления' });
  if (callScreenOff) issues.push({ kind: 'callScreen', title: 'Разрешите звонок поверх экрана' });
  return issues;
}
